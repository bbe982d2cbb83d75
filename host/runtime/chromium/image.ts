import { readFileSync } from 'node:fs'
import { extname } from 'node:path'

import type { NativeImage } from '../runtime'

/** An image as it was given: whoever draws it scales it. */
export class Image implements NativeImage {
  constructor(private readonly dataUrl: string) {}

  isEmpty(): boolean {
    return this.dataUrl === ''
  }

  resize(): NativeImage {
    return this
  }

  setTemplateImage(): void {}

  toDataURL(): string {
    return this.dataUrl
  }
}

export function createImage(path: string): Image {
  try {
    return new Image(`data:image/${extname(path).slice(1)};base64,${readFileSync(path, 'base64')}`)
  } catch {
    return new Image('') // as under Electron, a file that cannot be read is an empty image
  }
}
