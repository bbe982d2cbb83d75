import { type ChangeEvent, useRef, useState } from 'react'
import { messageOf } from '@/core/message-of'
import { useStillHere } from '@/core/use-still-here'
import { Button } from '@/ui/button'
import { PROFILE_IMAGE_TYPES, validateProfileImage } from '@/ui/profile-image'
import { tellFailure } from '@/ui/tell-failure'

interface PictureOptions {
  hasPicture: boolean
  changeLabel: string
  upload: (file: File) => Promise<unknown>
  remove: () => Promise<unknown>
  /** What the picture is, in the words of a failure: "Failed to upload profile image". */
  name: string
}

/** The two buttons below which a picture is kept. Both take effect at once. */
export function usePictureButtons({ hasPicture, changeLabel, upload, remove, name }: PictureOptions) {
  const [work, setWork] = useState<'upload' | 'remove'>()
  const [error, setError] = useState<string>()
  const stillHere = useStillHere()
  const input = useRef<HTMLInputElement>(null)

  const run = async (kind: 'upload' | 'remove', change: () => Promise<unknown>) => {
    const isStillHere = stillHere()
    const otherwise = `Failed to ${kind} ${name}`
    setError(undefined)
    setWork(kind)
    try {
      await change()
    } catch (failure) {
      setError(messageOf(failure, otherwise))
      if (!isStillHere()) tellFailure(otherwise, failure)
    } finally {
      setWork(undefined)
    }
  }
  const choose = ({ target }: ChangeEvent<HTMLInputElement>) => {
    const file = target.files?.[0]
    // So that the same file can be chosen again.
    target.value = ''
    if (!file) return
    const problem = validateProfileImage(file)
    if (problem) setError(problem)
    else void run('upload', () => upload(file))
  }

  return {
    error,
    change: (
      <>
        <Button disabled={Boolean(work)} onClick={() => input.current?.click()}>
          {work === 'upload' ? 'Uploading...' : changeLabel}
        </Button>
        <input ref={input} type="file" accept={PROFILE_IMAGE_TYPES.join(',')} hidden onChange={choose} />
      </>
    ),
    remove: hasPicture && (
      <Button variant="ghost" disabled={Boolean(work)} onClick={() => void run('remove', remove)}>
        {work === 'remove' ? 'Removing...' : 'Remove'}
      </Button>
    ),
  }
}
