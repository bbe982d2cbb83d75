import { type SyntheticEvent, useRef, useState } from 'react'
import { buttonClass } from '@/ui/button'
import { PreviewUnavailable } from './preview-states'

interface MediaStreamPlayerProps {
  kind: 'audio' | 'video'
  src: string
  fileName: string
  /** Fetches a new address, which comes as a new `src`: playing goes on where it was. */
  onLinkExpired?: (() => void) | undefined
}

export function MediaStreamPlayer({ kind, src, fileName, onLinkExpired }: MediaStreamPlayerProps) {
  const [failedSrc, setFailedSrc] = useState<string>()
  const isRetried = useRef(false)
  const position = useRef<number>(undefined)

  if (failedSrc === src)
    return (
      <PreviewUnavailable
        filePath={fileName}
        description={`This ${kind} can't be played in your browser.`}
        action={
          <a
            href={src}
            download={fileName}
            target="_blank"
            rel="noopener noreferrer"
            className={buttonClass()}
          >
            Download
          </a>
        }
      />
    )

  const player = {
    controls: true,
    preload: 'metadata',
    'aria-label': fileName,
    onError: ({ currentTarget }: SyntheticEvent<HTMLMediaElement>) => {
      if (!onLinkExpired || isRetried.current) {
        setFailedSrc(src)
        return
      }
      position.current = currentTarget.currentTime
      isRetried.current = true
      onLinkExpired()
    },
    onLoadedMetadata: ({ currentTarget }: SyntheticEvent<HTMLMediaElement>) => {
      if (position.current) currentTarget.currentTime = position.current
      position.current = undefined
    },
    onLoadedData: () => {
      isRetried.current = false
    },
  }
  return kind === 'audio' ? (
    <div className="flex size-full items-center justify-center p-6">
      {/* oxlint-disable-next-line jsx-a11y/media-has-caption -- nobody has written any */}
      <audio {...player} src={src} className="w-full max-w-120" />
    </div>
  ) : (
    // The fraction of a second has the first picture shown before it plays.
    // oxlint-disable-next-line jsx-a11y/media-has-caption -- nobody has written any
    <video {...player} src={`${src}#t=0.1`} className="size-full bg-black object-contain" />
  )
}
