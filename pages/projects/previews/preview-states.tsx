/** What previews share: their states, and the values that they make of a file. */
import { FileText } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useAsyncValue } from '@/core/use-async-value'
import { ForeignPicture, useObjectUrl } from '@/ui/foreign-picture'
import { Spinner } from '@/ui/spinner'
import { EmptyState, LoadingNote } from '@/ui/states'
import { baseNameOf } from '@/files/project-paths'

interface PreviewUnavailableProps {
  filePath: string
  description?: string
  action?: ReactNode
}

export const PreviewUnavailable = ({
  filePath,
  description = "Preview isn't available for this file type.",
  action,
}: PreviewUnavailableProps) => (
  <EmptyState
    icon={<FileText />}
    title={baseNameOf(filePath) || filePath}
    description={description}
    action={action}
    className="wrap-anywhere"
  />
)

interface PreviewStatusProps {
  error?: string | undefined
  /** What is being loaded, in words; else the spinner stands alone. */
  loading?: string
}

/** A spinner, or why there is nothing to see. */
export const PreviewStatus = ({ error, loading }: PreviewStatusProps) => (
  <div className="flex size-full min-h-0 items-center justify-center p-6 text-muted-foreground">
    {error ? (
      <p role="alert" className="max-w-100 text-center text-danger">
        {error}
      </p>
    ) : loading ? (
      <LoadingNote>{loading}</LoadingNote>
    ) : (
      <Spinner label="Loading" />
    )}
  </div>
)

/** A line in place of a preview that would show nothing. */
export const PreviewNote = ({ children }: { children: ReactNode }) => (
  <p className="p-6 text-center text-muted-foreground">{children}</p>
)

export function ImagePreview({ src, alt }: { src: string; alt: string }) {
  const [broken, setBroken] = useState<string>()
  if (broken === src) return <PreviewStatus error="Couldn't open this file" />
  return (
    <div className="flex size-full items-center justify-center overflow-auto bg-muted p-4">
      <ForeignPicture
        src={src}
        alt={alt}
        onError={() => setBroken(src)}
        className="max-h-full max-w-full object-contain"
      />
    </div>
  )
}

interface ConvertedImageProps {
  blob: Blob
  alt: string
  convert: (blob: Blob) => Promise<Blob>
}

/** An image of a kind that the browser can't draw itself. */
export function ConvertedImage({ blob, alt, convert }: ConvertedImageProps) {
  const { value, error } = useAsyncValue(blob, convert)
  const url = useObjectUrl(value)
  return url ? <ImagePreview src={url} alt={alt} /> : <PreviewStatus error={error} />
}
