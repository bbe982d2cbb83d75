/*
 * Offers the three choices of look: light or dark mode, spacing and colour palette. Each has its
 * own hook that supplies the current value and a setter, and a click calls the setter directly, so
 * there is no draft and no save bar. Spacing and palette share one card component, which takes a
 * small sample of the choice as its children; the mode uses segmented tabs instead.
 */
import { Check } from 'lucide-react'
import type { ReactNode } from 'react'
import { COLOR_THEMES, SPACING_THEMES, type SpacingThemeId } from '@/core/theme/catalogue'
import { useColorTheme } from '@/core/theme/color-theme'
import { useSpacingTheme } from '@/core/theme/spacing-theme'
import { type ThemeMode, useThemeMode } from '@/core/theme/theme-mode'
import { cn } from '@/ui/cn'
import {
  SettingsCard,
  SettingsRow,
  SettingsSection,
  SettingsSectionStack,
  SettingsSegmentedTabs,
} from '@/ui/settings-rows'

/**
 * Typed by ThemeMode, so a value that the theme hook doesn't know fails to compile. The order here
 * is the order of the tabs.
 */
const COLOR_MODE_OPTIONS: readonly { value: ThemeMode; label: string }[] = [
  { value: 'light', label: 'Light' },
  { value: 'dark', label: 'Dark' },
  { value: 'system', label: 'System' },
]

/**
 * The gap between the sample lines on each spacing card. The Record type demands an entry for each
 * spacing id, so a new spacing theme won't compile until it has a gap here.
 */
const DENSITY_PREVIEW_GAPS: Readonly<Record<SpacingThemeId, string>> = {
  comfortable: '0.625rem',
  cozy: '0.5rem',
  compact: '0.375rem',
}

/** How the application looks on this device. Every choice applies at once. */
export function AppearanceTab() {
  // The three settings are independent: changing one leaves the other two as they are.
  const { theme, setTheme } = useThemeMode()
  const { spacingTheme, setSpacingTheme } = useSpacingTheme()
  const { colorTheme, setColorTheme } = useColorTheme()
  // On the spacing cards, the gap is an inline style taken from the card's own id, so the three
  // samples differ whichever spacing is in force. On the palette cards, the three colour classes
  // are the same each time; data-color-theme on the wrapper is the one thing that sets the samples
  // apart, so it must stay on an element around the stripes. The widths and colour classes double
  // as React keys and so must not repeat within their lists.
  return (
    <SettingsSectionStack>
      <SettingsSection title="Color mode">
        <SettingsCard>
          <SettingsRow label="Display mode" description="Affects backgrounds and contrast across the app">
            <SettingsSegmentedTabs
              label="Display mode"
              value={theme}
              onChange={setTheme}
              options={COLOR_MODE_OPTIONS}
            />
          </SettingsRow>
        </SettingsCard>
      </SettingsSection>
      <SettingsSection
        title="Spacing"
        description="Control how large text appears and how much whitespace is used across the platform"
      >
        <div className="grid gap-3 sm:grid-cols-3">
          {SPACING_THEMES.map(({ id, name, description }) => (
            <ThemeOptionCard
              key={id}
              name={name}
              description={description}
              selected={id === spacingTheme}
              label={`Apply ${name} spacing`}
              onSelect={() => setSpacingTheme(id)}
            >
              <div
                className="flex h-16 flex-col justify-center rounded-md bg-muted px-3"
                style={{ gap: DENSITY_PREVIEW_GAPS[id] }}
              >
                {['w-3/5', 'w-4/5', 'w-[67%]'].map((width) => (
                  <span key={width} className={cn('h-1 rounded-full bg-border-strong', width)} />
                ))}
              </div>
            </ThemeOptionCard>
          ))}
        </div>
      </SettingsSection>
      <SettingsSection
        title="Platform theme"
        description="Each palette updates backgrounds, surfaces, accents, and charts in both light and dark mode"
      >
        <div className="grid grid-cols-2 gap-3 md:grid-cols-4">
          {COLOR_THEMES.map(({ id, name, description }) => (
            <ThemeOptionCard
              key={id}
              name={name}
              description={description}
              selected={id === colorTheme}
              label={`Apply ${name} theme`}
              onSelect={() => setColorTheme(id)}
            >
              <div data-color-theme={id} className="flex h-8 overflow-hidden rounded-md border">
                {['bg-surface-chrome', 'bg-surface-main', 'bg-primary'].map((colour) => (
                  <span key={colour} className={cn('flex-1', colour)} />
                ))}
              </div>
            </ThemeOptionCard>
          ))}
        </div>
      </SettingsSection>
    </SettingsSectionStack>
  )
}

/**
 * The name and description are the visible text, while label is what a screen reader announces for
 * the button.
 */
interface ThemeOptionCardProps {
  name: string
  description: string
  selected: boolean
  label: string
  /**
   * Called on each click, including one on the card that is already selected, so it should do no
   * harm when repeated.
   */
  onSelect: () => void
  /** A sample of the choice. */
  children: ReactNode
}

/**
 * The whole card is one button, so the sample inside must not hold controls of its own. Because
 * aria-label replaces the button's text for screen readers, the choice is conveyed by aria-pressed
 * and not by the tick or the thicker ring.
 */
const ThemeOptionCard = ({
  name,
  description,
  selected,
  label,
  onSelect,
  children,
}: ThemeOptionCardProps) => (
  <button
    type="button"
    aria-label={label}
    aria-pressed={selected}
    onClick={onSelect}
    className={cn(
      'flex min-w-0 flex-col rounded-lg bg-surface-raised p-2.5 text-left transition-shadow',
      selected ? 'ring-2 ring-primary' : 'ring-1 ring-border hover:ring-border-strong',
    )}
  >
    {children}
    <span className="mt-2 flex w-full items-center gap-1.5 font-medium">
      <span className="truncate">{name}</span>
      {selected && <Check className="ml-auto size-3.5 text-primary" />}
    </span>
    <span className="text-xs text-muted-foreground">{description}</span>
  </button>
)
