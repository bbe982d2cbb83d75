/*
 * Shows an emoji picker whose library is imported only when a picker first mounts. Until then a
 * box of the same width and height holds a spinner, or an alert if the import failed, so the place
 * does not change its size. The loaded library is kept for the whole page, while a failure belongs
 * to one mount and is forgotten with it. The colours are CSS variables that point at those of the
 * app.
 */
import type * as Library from 'emoji-picker-react'
import { type CSSProperties, useEffect, useState } from 'react'
import { useThemeMode } from '@/core/theme/theme-mode'
import { useAwaitedField } from '@/core/waiting-keys'
import './emoji-picker.css'
import { Spinner } from './spinner'

/**
 * Shared by all pickers and filled only on success: later ones then start with it and skip the
 * import.
 */
let library: typeof Library | undefined

/** Loads the picker when it is first shown. Without a connection it says so, and the next opening tries again. */
export function LazyEmojiPicker({ width = 350, height = 450, ...options }: Library.PickerProps) {
  const theme = emojiPickerTheme(useThemeMode().resolvedTheme)
  const [loaded, setLoaded] = useState(library)
  const [hasFailed, setHasFailed] = useState(false)
  // True only while the import is under way; a failure ends the waiting as well.
  useAwaitedField(!loaded && !hasFailed)
  useEffect(() => {
    if (loaded) return
    import('emoji-picker-react').then(
      (answer) => setLoaded((library = answer)),
      () => setHasFailed(true),
    )
  }, [loaded])

  if (!loaded) {
    return (
      <div style={{ width, height }} className="grid place-items-center p-4 text-muted-foreground">
        {hasFailed ? (
          <p role="alert">Couldn't load the emoji.</p>
        ) : (
          <span className="animate-[veil-in_100ms_300ms_both]">
            <Spinner label="Loading emoji" />
          </span>
        )}
      </div>
    )
  }
  // Below, `options` is spread last, so what the caller gives wins over the defaults. The key
  // makes a new picker when the mode changes.
  const { default: Picker, EmojiStyle } = loaded
  // The system's own glyphs: pictures of emoji would come from another site.
  return (
    <Picker
      key={theme}
      emojiStyle={EmojiStyle.NATIVE}
      theme={theme}
      style={emojiPickerCssVars}
      previewConfig={{ showPreview: false }}
      searchPlaceholder="Search emoji..."
      width={width}
      height={height}
      {...options}
    />
  )
}

/** The picker's name of the app's resolved mode. */
const emojiPickerTheme = (theme: string) => (theme === 'dark' ? 'dark' : 'light')

/**
 * Names without a prefix, as they are given out twice: `bg-color` becomes both `--epr-bg-color`
 * and `--epr-dark-bg-color`, so both modes of the picker get the same values. These refer to the
 * app's variables, which already differ by mode.
 */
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
const emojiPickerCssVars = Object.fromEntries([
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

/**
 * Also part of the popover's classes below, so a style rule for the shell reaches both.
 */
export const emojiPickerShellClass = 'emoji-picker-shell'
export const emojiPickerPopoverClass = `${emojiPickerShellClass} overflow-hidden rounded-lg border border-border bg-popover shadow-overlay`
