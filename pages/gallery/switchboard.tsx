/*
 * Draws the bar at the top of the gallery, with one select each for palette, mode and spacing.
 * Each select reads its value from a theme hook and hands the choice straight back to that hook's
 * setter, so nothing is stored here.
 */
import { COLOR_THEMES, SPACING_THEMES } from '@/core/theme/catalogue'
import { useColorTheme } from '@/core/theme/color-theme'
import { useSpacingTheme } from '@/core/theme/spacing-theme'
import { type ThemeMode, useThemeMode } from '@/core/theme/theme-mode'
import { Select, SelectItem, SelectItems } from '@/ui/select'

/**
 * The order here is the order in the menu.
 */
const MODES: ThemeMode[] = ['light', 'dark', 'system']

/** Puts the whole page into another palette, mode or spacing. */
export function Switchboard() {
  // Two values for the mode: theme is the choice itself and may be 'system', while resolvedTheme
  // picks the preview colour of each palette, which needs an actual light or dark.
  const { theme, resolvedTheme, setTheme } = useThemeMode()
  const { colorTheme, setColorTheme } = useColorTheme()
  const { spacingTheme, setSpacingTheme } = useSpacingTheme()
  return (
    <header className="sticky top-0 z-10 flex flex-wrap items-center gap-1 border-b border-border bg-surface-chrome px-4 py-1.5">
      <h1 className="mr-auto font-semibold">Interface kit</h1>
      <Select label="Palette" variant="ghost" value={colorTheme} onValueChange={setColorTheme}>
        {COLOR_THEMES.map(({ id, name, preview }) => (
          <SelectItem
            key={id}
            value={id}
            icon={<span className="size-3 rounded-full" style={{ background: preview[resolvedTheme] }} />}
          >
            {name}
          </SelectItem>
        ))}
      </Select>
      <Select label="Mode" variant="ghost" value={theme} onValueChange={setTheme}>
        <SelectItems of={MODES} />
      </Select>
      <Select label="Spacing" variant="ghost" value={spacingTheme} onValueChange={setSpacingTheme}>
        <SelectItems of={SPACING_THEMES.map(({ id, name }) => [id, name])} />
      </Select>
    </header>
  )
}
