import type { PickerProps } from 'emoji-picker-react'
import { type CSSProperties, lazy, Suspense } from 'react'
import './emoji-picker.css'

const Picker = lazy(async () => {
  const { default: EmojiPicker, EmojiStyle } = await import('emoji-picker-react')
  return {
    // The system's own glyphs: pictures of emoji would come from another site.
    default: (props: PickerProps) => <EmojiPicker emojiStyle={EmojiStyle.NATIVE} {...props} />,
  }
})

export function LazyEmojiPicker({ width = 350, height = 450, ...options }: PickerProps) {
  return (
    <Suspense fallback={<div aria-busy style={{ width, height }} />}>
      <Picker width={width} height={height} {...options} />
    </Suspense>
  )
}

/** The picker's name of the app's resolved mode. */
export const emojiPickerTheme = (theme: string) => (theme === 'dark' ? 'dark' : 'light')

const colours = {
  'bg-color': 'var(--popover)',
  'text-color': 'var(--popover-foreground)',
  'picker-border-color': 'var(--border)',
  'search-input-bg-color': 'var(--muted)',
  'search-input-bg-color-active': 'var(--accent)',
  'category-label-bg-color': 'var(--popover)',
  'category-icon-active-color': 'var(--primary)',
  'hover-bg-color': 'var(--accent)',
  'hover-bg-color-reduced-opacity': 'color-mix(in oklch, var(--accent) 60%, transparent)',
  'focus-bg-color': 'var(--accent)',
  'highlight-color': 'var(--primary)',
  'reactions-bg-color': 'var(--popover)',
  'emoji-variation-picker-bg-color': 'var(--popover)',
  'emoji-variation-indicator-color': 'var(--muted-foreground)',
  'skin-tone-picker-menu-color': 'var(--popover)',
}

const named = (prefix: string, values: Record<string, string>) =>
  Object.entries(values).map(([name, value]) => [`${prefix}${name}`, value])

/** For the picker's `style`: it follows the app's palette and is compact. */
export const emojiPickerCssVars = Object.fromEntries([
  ...named('--epr-', colours),
  ...named('--epr-dark-', colours),
  ...named('--epr-', {
    'font-family': 'var(--font-sans)',
    'preview-border-color': 'var(--border)',
    'preview-text-color': 'var(--muted-foreground)',
    'search-input-text-color': 'var(--foreground)',
    'search-input-placeholder-color': 'var(--muted-foreground)',
    'search-border-color': 'transparent',
    'search-border-color-active': 'var(--ring)',
    'category-label-text-color': 'var(--muted-foreground)',
    'emoji-size': '1.25rem',
    'emoji-padding': '0.25rem',
    'category-label-height': '1.5rem',
    'search-input-height': '2.5rem',
    'header-padding': '0.5rem 0.625rem',
  }),
]) as CSSProperties

export const emojiPickerShellClass = 'emoji-picker-shell'
export const emojiPickerPopoverClass = `${emojiPickerShellClass} overflow-hidden rounded-lg border border-border bg-popover shadow-overlay`
