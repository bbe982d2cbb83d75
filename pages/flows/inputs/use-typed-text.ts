import { useState } from 'react'

/**
 * For a field whose text is kept as a value of another kind. What was typed stays as it is while it means the stored
 * value: written anew after each key, "1.0" would never become "1.05".
 */
export function useTypedText<Value, Text = string>(
  value: Value,
  write: (value: Value) => Text,
  read: (text: Text) => Value,
) {
  const [typed, setTyped] = useState<Text>()
  const isMeant = typed !== undefined && JSON.stringify(read(typed)) === JSON.stringify(value)
  return {
    text: isMeant ? typed : write(value),
    /** Answers what the text means. */
    type: (text: Text): Value => {
      setTyped(() => text)
      return read(text)
    },
    /** Shows the stored value in its own form. */
    tidy: () => setTyped(undefined),
  }
}
