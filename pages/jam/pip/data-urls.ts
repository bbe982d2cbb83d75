/** Pictures as texts, which is how they pass between the windows of the desktop. */
import { base64ToBytes } from '@/core/file-text'

export const dataUrlOf = (blob: Blob): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.addEventListener('load', () => resolve(reader.result as string))
    reader.addEventListener('error', () =>
      reject(reader.error ?? new Error('The picture could not be read.')),
    )
    reader.readAsDataURL(blob)
  })

/** Decoded by hand: the pages' own policy may refuse to fetch such an address. */
export function fileOfDataUrl(dataUrl: string, name: string): File {
  const [head = '', body = ''] = dataUrl.split(',', 2)
  const type = /^data:([^;,]+)/.exec(head)?.[1] ?? 'image/png'
  return new File([base64ToBytes(body)], name, { type })
}
