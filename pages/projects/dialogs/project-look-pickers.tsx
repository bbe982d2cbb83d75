import { cn } from '@/ui/cn'
import { PROJECT_COLORS, PROJECT_ICONS } from '@/workspace/project-visual'

interface PickerProps {
  /** A key of its table; none leaves the choice to the application. */
  value: string | null | undefined
  onChange: (key: string | undefined) => void
  disabled?: boolean
}

/** The chosen entry pressed again takes the choice back. */
const choiceProps = (key: string, { value, onChange, disabled }: PickerProps) => ({
  type: 'button' as const,
  disabled,
  'aria-pressed': key === value,
  onClick: () => onChange(key === value ? undefined : key),
})

export const ProjectColorPicker = (props: PickerProps) => (
  // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- a fieldset can't be laid out in a row
  <div role="group" aria-label="Color" className="flex flex-wrap gap-2.5">
    {PROJECT_COLORS.map(({ key, label, swatch }) => (
      <button
        key={key}
        {...choiceProps(key, props)}
        aria-label={label}
        title={label}
        className={cn(
          'size-6 rounded-full ring-offset-2 ring-offset-surface-raised disabled:opacity-50 aria-pressed:ring-2',
          swatch,
        )}
      />
    ))}
  </div>
)

interface ProjectIconPickerProps extends PickerProps {
  /** Tints the chosen icon. */
  color: (typeof PROJECT_COLORS)[number] | undefined
}

export const ProjectIconPicker = ({ color, ...props }: ProjectIconPickerProps) => (
  // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- a fieldset can't be a grid
  <div role="group" aria-label="Icon" className="grid max-w-90 grid-cols-10 gap-1">
    {PROJECT_ICONS.map(({ key, label, Icon }) => (
      <button
        key={key}
        {...choiceProps(key, props)}
        aria-label={label}
        title={label}
        className={cn(
          'grid aspect-square place-items-center rounded-md disabled:opacity-50',
          key === props.value
            ? cn(color?.tile ?? 'bg-selected', color?.text)
            : 'text-muted-foreground hover:bg-hover hover:text-foreground',
        )}
      >
        <Icon />
      </button>
    ))}
  </div>
)

export const projectColorOf = (key: string | null | undefined) =>
  PROJECT_COLORS.find((color) => color.key === key)
export const projectIconOf = (key: string | null | undefined) =>
  PROJECT_ICONS.find((icon) => icon.key === key)
