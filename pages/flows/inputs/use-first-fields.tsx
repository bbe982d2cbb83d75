import { useState } from 'react'
import { Button } from '@/ui/button'

const STEP = 30

/** For a schema of any width: its first fields, all that must be filled in, and a button for more. */
export function useFirstFields<Field extends { required?: boolean }>(fields: readonly Field[]) {
  const [most, setMost] = useState(STEP)
  const hasMore = fields.length > most
  return {
    drawn: hasMore ? fields.filter(({ required }, place) => required || place < most) : fields,
    more: hasMore && (
      <Button variant="ghost" onClick={() => setMost(most + STEP)} className="self-start">
        Show more fields
      </Button>
    ),
  }
}
