/*
 * Offers an emoji picker and a link field side by side for one avatar. The values belong to the
 * parent: each choice goes out through `onChange` with both members, and the new values come back
 * as props. The only state held here is whether the picker is open.
 */
import { Smile, X } from 'lucide-react'
import { useState } from 'react'
import { LazyEmojiPicker } from '@/ui/emoji-picker'
import { Field } from '@/ui/field'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { Popover } from '@/ui/popover'

/**
 * Named like the members of the webhook's settings, so a change can be merged into them as it is.
 */
interface Avatar {
  icon_emoji: string
  icon_url: string
}

interface WebhookAvatarFieldProps {
  /** Of the field for the link. */
  id: string
  iconEmoji: string
  iconUrl: string
  onChange: (avatar: Avatar) => void
  help: string
}

/** The picture of a sender that is no person: an emoji or the link of an image, never both. */
export function WebhookAvatarField({ id, iconEmoji, iconUrl, onChange, help }: WebhookAvatarFieldProps) {
  const [isOpen, setOpen] = useState(false)
  // The remove button appears for an emoji or a link with more than spaces in it.
  return (
    <Field id={id} label="Avatar" hint={help}>
      <div className="flex items-center gap-1.5">
        <Popover
          label="Emoji"
          open={isOpen}
          onOpenChange={setOpen}
          className="w-80 overflow-hidden p-0"
          trigger={
            <IconButton
              label={iconEmoji ? `Avatar emoji ${iconEmoji}. Change emoji` : 'Pick an emoji'}
              size="lg"
              className="border border-border-control text-base"
            >
              {iconEmoji || <Smile />}
            </IconButton>
          }
        >
          <LazyEmojiPicker
            width="100%"
            height={320}
            skinTonesDisabled
            lazyLoadEmojis
            onEmojiClick={({ emoji }) => {
              // Both members are set in one call. If the old link stayed, the avatar would have
              // two sources.
              onChange({ icon_emoji: emoji, icon_url: '' })
              // The popover is controlled by `isOpen`, so a pick has to close it explicitly.
              setOpen(false)
            }}
          />
        </Popover>
        <div className="min-w-0 flex-1">
          <Input
            type="url"
            inputMode="url"
            value={iconUrl}
            placeholder="Image URL (https://…)"
            onChange={({ target }) => onChange({ icon_emoji: '', icon_url: target.value })}
          />
        </div>
        {(iconEmoji || iconUrl.trim()) && (
          <IconButton label="Remove avatar" onClick={() => onChange({ icon_emoji: '', icon_url: '' })}>
            <X />
          </IconButton>
        )}
      </div>
    </Field>
  )
}
