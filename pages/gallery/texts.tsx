/*
 * Shows text styles, file names, icons and the emoji picker with live input. The typed icon name
 * feeds both IconByName and the first CanvasIcon, so the two can be compared on the same name. The
 * emoji picked in the popover is kept here and shown on the button that opens it.
 */
import { FileText, Globe, Sparkles } from 'lucide-react'
import { lazy, Suspense, useState } from 'react'
import { Button } from '@/ui/button'
import { CanvasIcon } from '@/ui/canvas-icon'
import { emojiPickerPopoverClass, LazyEmojiPicker } from '@/ui/emoji-picker'
import { Field } from '@/ui/field'
import { FileName } from '@/ui/file-name'
import { Input } from '@/ui/input'
import { Popover } from '@/ui/popover'
import {
  aiGradientChipClass,
  aiGradientChipStaticClass,
  chromeGradientChipClass,
  linkChipClass,
  mentionLinkClass,
  mentionTextClass,
  messageTextClass,
  mutedChipClass,
} from '@/ui/text-styles'
import { Chapter, Specimen } from './specimen'

/**
 * React.lazy needs a module with a default export, so the named one is wrapped into that shape.
 * The import runs when the component is first rendered. It has to stay outside Texts: made anew in
 * each render, it would be another component each time and would lose its state.
 */
const IconByName = lazy(async () => ({ default: (await import('@/ui/icon-by-name')).IconByName }))

/**
 * The Suspense around IconByName has no fallback, so its place is empty while the code loads. The
 * fallback prop is something else: it is handed to IconByName itself.
 */
export function Texts() {
  // Also serves as the React key of the first CanvasIcon, so each change of the text mounts that
  // icon afresh. The undefined entry beside it shows the icon without a name and takes 'none' as
  // its key.
  const [icon, setIcon] = useState('rocket')
  const [emoji, setEmoji] = useState('🙂')
  return (
    <Chapter title="Text, icons and emoji">
      <Specimen name="text-styles">
        <p className={messageTextClass}>
          <span className={mentionTextClass}>@Mina</span> and <span className={mentionLinkClass}>@Jonas</span>
          , see{' '}
          <span className={linkChipClass}>
            <FileText className="size-3.5" /> lighthouse.json
          </span>{' '}
          in <span className={mutedChipClass}>Storefront</span> with{' '}
          <span className={aiGradientChipClass}>
            <Sparkles className="size-3.5" /> Tracker
          </span>
          , <span className={aiGradientChipStaticClass}>Release notes</span> and{' '}
          <span className={chromeGradientChipClass}>
            <Globe className="size-3.5" /> Browser
          </span>
          , then tell the others.
        </p>
      </Specimen>
      <Specimen name="FileName">
        <FileName name="lighthouse.json" />
        <FileName name="A long summer at the sea and in the mountains.jpg" className="w-56" />
      </Specimen>
      <Specimen name="IconByName, CanvasIcon">
        <Field label="Name of an icon" className="w-56">
          <Input value={icon} onChange={(event) => setIcon(event.target.value)} />
        </Field>
        <Suspense>
          <IconByName
            name={icon}
            className="mt-7 size-6"
            fallback={<span className="mt-7">No such icon</span>}
          />
        </Suspense>
        {[icon, '📦', undefined].map((name) => (
          <CanvasIcon key={name ?? 'none'} icon={name} className="mt-7 size-6" />
        ))}
      </Specimen>
      <Specimen name="LazyEmojiPicker">
        <Popover
          label="Emoji"
          trigger={<Button>{emoji} Change</Button>}
          className={`w-auto p-0 ${emojiPickerPopoverClass}`}
        >
          <LazyEmojiPicker onEmojiClick={(entry) => setEmoji(entry.emoji)} />
        </Popover>
      </Specimen>
    </Chapter>
  )
}
