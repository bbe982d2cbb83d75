import { useState } from 'react'
import { messageOf } from '@/core/message-of'
import { useStillHere } from '@/core/use-still-here'
import { tellFailure } from './tell-failure'

/** What the user has asked for here, one thing at a time: which is under way, and why the last could not be done. */
export function useWork<Name extends string>() {
  const [running, setRunning] = useState<Name>()
  const [failure, setFailure] = useState<string>()
  const stillHere = useStillHere()

  /** `otherwise` stands for a failure that doesn't explain itself. */
  const run = async (
    name: Name,
    work: (isStillHere: () => boolean) => Promise<unknown>,
    otherwise: string,
  ): Promise<void> => {
    const isStillHere = stillHere()
    setRunning(name)
    setFailure(undefined)
    try {
      await work(isStillHere)
    } catch (error) {
      setFailure(messageOf(error, otherwise))
      // Whoever has gone on learns of it where they are.
      if (!isStillHere()) tellFailure(otherwise, error)
    }
    setRunning(undefined)
  }
  return { running, failure, setFailure, run }
}
