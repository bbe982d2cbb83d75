import { useLayoutEffect, useState } from 'react'
import { readStored, writeStored } from '../page-storage'

/**
 * A setting that is stored on this device and stands as an attribute on the document element. `current` turns
 * any stored text into a valid id; an unknown id that is set is corrected before it reaches the document.
 */
export const useDocumentSetting = <Id extends string>(
  key: string,
  attribute: string,
  current: (stored: string | null) => Id,
) => {
  const [id, setId] = useState(() => current(readStored('localStorage', key)))
  const valid = current(id)
  if (valid !== id) setId(valid)

  useLayoutEffect(() => {
    document.documentElement.setAttribute(attribute, valid)
    writeStored('localStorage', key, valid)
  }, [key, attribute, valid])

  return [valid, setId] as const
}
