/**
 * Writes a byte count in B, KB or MB: 1536 gives "1.5 KB".
 */
const KIBIBYTE = 1024

export function formatFileSize(bytes: number): string {
  if (bytes < KIBIBYTE) return `${bytes} B`
  if (bytes < KIBIBYTE ** 2) return `${(bytes / KIBIBYTE).toFixed(1)} KB`
  return `${(bytes / KIBIBYTE ** 2).toFixed(1)} MB`
}
