import { useReducer, useState } from 'react'
import { Input } from '@/ui/input'

/** A record keeps such a name before all others, and its field would jump away. */
const IS_NUMBER = /^\d+$/

/**
 * Keys for rows that are known by their places alone. The press that leaves a name may be meant for a button of its row:
 * when rows have moved, it must not reach that of another one.
 */
export function useRowKeys() {
  const [moves, onMoved] = useReducer((count: number) => count + 1, 0)
  return { keyOf: (place: number) => `${moves}-${place}`, onMoved }
}

interface KeyInputProps {
  label: string
  placeholder: string
  name: string
  others: readonly string[]
  onChange: (name: string) => void
  /** After a name with which rows go or change places. */
  onMoved: () => void
}

/**
 * For the name under which something is kept: without one it goes, and of two with the same name one. So what is still
 * being typed waits while it would do that, until the field is left.
 */
export function KeyInput({ label, placeholder, name, others, onChange, onMoved }: KeyInputProps) {
  const [typed, setTyped] = useState<string>()
  const movesRows = (next: string) => !next || others.includes(next) || IS_NUMBER.test(next)
  const settle = () => {
    setTyped(undefined)
    if (typed === undefined || typed.trim() === name) return
    onChange(typed)
    if (movesRows(typed.trim())) onMoved()
  }
  return (
    <Input
      aria-label={label}
      value={typed ?? name}
      placeholder={placeholder}
      spellCheck={false}
      onChange={({ target }) => {
        setTyped(target.value)
        if (!movesRows(target.value.trim())) onChange(target.value)
      }}
      onBlur={settle}
      onKeyDown={({ key }) => key === 'Enter' && settle()}
      className="font-mono text-sm"
    />
  )
}
