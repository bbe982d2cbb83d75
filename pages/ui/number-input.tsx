import { type ComponentProps, useState } from 'react'
import { Input } from './input'

interface NumberInputProps extends Omit<
  ComponentProps<typeof Input>,
  'value' | 'defaultValue' | 'onChange' | 'onBlur' | 'type'
> {
  value: number
  /** Told on every change; NaN for a field without a number. What the owner makes of it shows once the field is left. */
  onValueChange: (value: number) => void
}

/** Keeps what is being typed, so that a field can be emptied although its owner always has a number. */
export function NumberInput({ value, onValueChange, ...props }: NumberInputProps) {
  const [typed, setTyped] = useState<string>()
  return (
    <Input
      {...props}
      type="number"
      value={typed ?? value}
      onChange={({ target }) => {
        setTyped(target.value)
        onValueChange(target.valueAsNumber)
      }}
      onBlur={() => setTyped(undefined)}
    />
  )
}
