import { Search } from 'lucide-react'
import type { ComponentProps } from 'react'
import { Input } from './input'

interface SearchInputProps extends Omit<ComponentProps<typeof Input>, 'icon' | 'onChange'> {
  /** What it searches, as in "Search members". */
  label: string
  value: string
  onValueChange: (value: string) => void
}

/** Narrows down the list that it stands above. */
export const SearchInput = ({ label, onValueChange, className, ...props }: SearchInputProps) => (
  <div className={className}>
    <Input
      icon={<Search />}
      aria-label={label}
      placeholder={label}
      onChange={({ target }) => onValueChange(target.value)}
      {...props}
    />
  </div>
)
