import { messageOf } from '@/core/message-of'
import { useEffect, useState } from 'react'
import { PreviewStatus } from './preview-states'

const ALPHABET = ['ABCDEFGHIJKLMNOPQRSTUVWXYZ', 'abcdefghijklmnopqrstuvwxyz', '0123456789 !?&@#']
const SENTENCE = 'The quick brown fox jumps over the lazy dog'
const SIZES = ['text-sm', 'text-base', 'text-xl', 'text-[1.875rem]/tight', 'text-[3rem]/tight']

/** The document uses the font under a name of its own until the preview goes away. */
function useFontFamily(blob: Blob): { family?: string; error?: string } {
  const [shown, setShown] = useState<{ blob: Blob; family?: string; error?: string }>()
  useEffect(() => {
    let isCurrent = true
    let face: FontFace | undefined
    const load = async () => {
      const family = `orvel-preview-${Math.random().toString(36).slice(2)}`
      const loaded = await new FontFace(family, await blob.arrayBuffer()).load()
      if (!isCurrent) return
      face = loaded
      document.fonts.add(face)
      setShown({ blob, family })
    }
    load().catch(
      (failure: unknown) =>
        isCurrent && setShown({ blob, error: messageOf(failure, "Couldn't load this font") }),
    )
    return () => {
      isCurrent = false
      if (face) document.fonts.delete(face)
    }
  }, [blob])
  return shown?.blob === blob ? shown : {}
}

export function FontPreview({ blob, name }: { blob: Blob; name: string }) {
  const { family, error } = useFontFamily(blob)
  if (!family) return <PreviewStatus error={error} />
  return (
    <div className="size-full overflow-auto p-6">
      <p className="text-sm text-muted-foreground">{name}</p>
      <div style={{ fontFamily: family }} className="mt-4 wrap-anywhere">
        <p className="text-2xl leading-normal">
          {ALPHABET.map((line) => (
            <span key={line} className="block">
              {line}
            </span>
          ))}
        </p>
        {SIZES.map((size) => (
          <p key={size} className={`mt-4 ${size}`}>
            {SENTENCE}
          </p>
        ))}
      </div>
    </div>
  )
}
