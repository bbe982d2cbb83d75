import { useState } from 'react'
import { Button } from '@/ui/button'

/** For a schema of any width: how many of its fields to draw, and a button for more. */
export function useMoreFields(step = 30) {
  const [most, setMost] = useState(step)
  const more = (
    <Button variant="ghost" onClick={() => setMost(most + step)} className="self-start">
      Show more fields
    </Button>
  )
  return { most, setMost, more }
}

/** The first fields of a form with all that must be filled in. */
export function useFirstFields<Field extends { required?: boolean }>(fields: readonly Field[]) {
  const { most, more } = useMoreFields()
  const hasMore = fields.length > most
  return {
    drawn: hasMore ? fields.filter(({ required }, place) => required || place < most) : fields,
    more: hasMore && more,
  }
}
