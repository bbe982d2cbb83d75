import { Switch } from '@/ui/choice'

interface ToolSwitchProps {
  label: string
  checked: boolean
  onCheckedChange: (checked: boolean) => void
}

/** A switch at the end of a row that tells already what it is about. */
export const ToolSwitch = ({ label, ...control }: ToolSwitchProps) => (
  <Switch {...control}>
    <span className="sr-only">{label}</span>
  </Switch>
)
