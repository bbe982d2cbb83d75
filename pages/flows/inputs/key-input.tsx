import { useState } from 'react'
import { Input } from '@/ui/input'

/** A record keeps such a name before all others, and its field would jump away. */
const IS_NUMBER = /^\d+$/

interface KeyInputProps {
  label: string
  placeholder: string
  name: string
  others: readonly string[]
  onChange: (name: string) => void
}

/**
 * For the name under which something is kept: without one it goes, and of two with the same name one. So what is still
 * being typed waits while it would do that, until the field is left.
 */
export function KeyInput({ label, placeholder, name, others, onChange }: KeyInputProps) {
  const [typed, setTyped] = useState<string>()
  const settle = () => {
    setTyped(undefined)
    if (typed !== undefined && typed.trim() !== name) onChange(typed)
  }
  return (
    <Input
      aria-label={label}
      value={typed ?? name}
      placeholder={placeholder}
      spellCheck={false}
      onChange={({ target }) => {
        const next = target.value.trim()
        setTyped(target.value)
        if (next && !others.includes(next) && !IS_NUMBER.test(next)) onChange(target.value)
      }}
      onBlur={settle}
      onKeyDown={({ key }) => key === 'Enter' && settle()}
      className="font-mono text-sm"
    />
  )
}
