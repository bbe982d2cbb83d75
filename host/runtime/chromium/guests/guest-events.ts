import type { Protocol } from 'devtools-protocol/types/protocol'

import type { GuestPageEvents } from '../../guests'
import type { FateEvents } from '../../runtime'
import type { Session } from '../connection'
import type { DrawnPicker, PickerEvent, SuggestedTexts } from '../drawn-overlays'
import type { LoginRequest } from './guest-requests'
import type { SelectChoice } from './guest-script'

/** What a guest page tells, also the view that shows it. */
export interface GuestEvents extends GuestPageEvents, FateEvents {
  frame: (jpeg: string) => void
  /** A key or a button is pressed in it, or it is sent elsewhere. */
  used: () => void
  /** It has moved on, and not all by itself. */
  led: () => void
  /** A window begins to show the page. */
  shown: () => void
  /** The engine has given it another size. */
  refit: () => void
  cursor: (cursor: string) => void
  copied: (text: string) => void
  select: (choice: SelectChoice, choose: (index: number) => void) => void
  suggestions: (suggestions: SuggestedTexts, take: (index: number) => void) => void
  picker: (picker: DrawnPicker, pick: (event: PickerEvent, value: string) => void) => void
  dialog: (dialog: Protocol.Page.JavascriptDialogOpeningEvent) => void
  'dialog-closed': () => void
  'file-chooser': (chooser: Protocol.Page.FileChooserOpenedEvent, session: Session) => void
  /** A link is clicked so that it opens beside the page. */
  'link-beside': (url: string) => void
  /** A link to what no browser shows. */
  'external-link': (url: string) => void
  /** A site asks for a name and a password before it shows anything. */
  login: (request: LoginRequest) => void
}
