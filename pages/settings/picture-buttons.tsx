import { type ChangeEvent, useRef } from 'react'
import { Button } from '@/ui/button'
import { PROFILE_IMAGE_TYPES, validateProfileImage } from '@/ui/profile-image'
import { useWork } from '@/ui/use-work'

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
  const { running, failure, setFailure, run } = useWork<'upload' | 'remove'>()
  const input = useRef<HTMLInputElement>(null)

  const choose = ({ target }: ChangeEvent<HTMLInputElement>) => {
    const file = target.files?.[0]
    // So that the same file can be chosen again.
    target.value = ''
    if (!file) return
    const problem = validateProfileImage(file)
    if (problem) setFailure(problem)
    else void run('upload', () => upload(file), `Failed to upload ${name}`)
  }

  return {
    error: failure,
    change: (
      <>
        <Button disabled={Boolean(running)} onClick={() => input.current?.click()}>
          {running === 'upload' ? 'Uploading...' : changeLabel}
        </Button>
        <input ref={input} type="file" accept={PROFILE_IMAGE_TYPES.join(',')} hidden onChange={choose} />
      </>
    ),
    remove: hasPicture && (
      <Button
        variant="ghost"
        disabled={Boolean(running)}
        onClick={() => void run('remove', remove, `Failed to remove ${name}`)}
      >
        {running === 'remove' ? 'Removing...' : 'Remove'}
      </Button>
    ),
  }
}
