/*
 * Shows what a font file looks like: its name, the alphabet, and one sentence in growing sizes.
 * The blob becomes a loaded `FontFace` with a random family name, which joins the document's fonts
 * while the preview shows it, and the samples use that family.
 */
import { useLayoutEffect } from 'react'
import { useAsyncValue } from '@/core/use-async-value'
import { PreviewStatus } from './preview-states'

const ALPHABET = ['ABCDEFGHIJKLMNOPQRSTUVWXYZ', 'abcdefghijklmnopqrstuvwxyz', '0123456789 !?&@#']
const SENTENCE = 'The quick brown fox jumps over the lazy dog'
/**
 * The classes are written out whole because Tailwind finds them by reading the source.
 */
const SIZES = ['text-sm', 'text-base', 'text-xl', 'text-[1.875rem]/tight', 'text-[3rem]/tight']

/** Under a name of its own. */
const loadFont = async (blob: Blob): Promise<FontFace> =>
  new FontFace(`orvel-preview-${Math.random().toString(36).slice(2)}`, await blob.arrayBuffer()).load()

export function FontPreview({ blob, name }: { blob: Blob; name: string }) {
  const { value: font, error } = useAsyncValue(blob, loadFont, "Couldn't load this font")
  // A layout effect runs before the browser paints, so the samples don't flash in a fallback font.
  // Its cleanup takes the font out again when another replaces it or the preview closes.
  useLayoutEffect(() => {
    if (!font) return undefined
    document.fonts.add(font)
    return () => void document.fonts.delete(font)
  }, [font])
  if (!font) return <PreviewStatus error={error} />
  return (
    <div className="size-full overflow-auto p-6">
      <p className="text-sm text-muted-foreground">{name}</p>
      <div style={{ fontFamily: font.family }} className="mt-4 wrap-anywhere">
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
