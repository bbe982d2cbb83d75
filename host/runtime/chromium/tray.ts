import { Emitter } from '../emitter'
import type { MenuItem, NativeImage, Tray } from '../runtime'

export class RecordedTray extends Emitter<{ click: () => void }> implements Tray {
  toolTip = ''
  menu: MenuItem[] = []

  constructor(
    readonly image: NativeImage,
    readonly destroy: () => void,
  ) {
    super()
  }

  setToolTip(text: string): void {
    this.toolTip = text
  }

  setContextMenu(menu: MenuItem[]): void {
    this.menu = menu
  }
}
