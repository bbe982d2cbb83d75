import { API_BASE_URL } from '@/core/config'

export const PROFILE_IMAGE_TYPES = ['image/jpeg', 'image/png', 'image/gif', 'image/webp']
export const PROFILE_IMAGE_MAX_BYTES = 5 * 1024 * 1024
const EXTENSIONS = ['jpg', 'jpeg', 'png', 'gif', 'webp']

/** The address of an image that is given by its address or by the key under which the backend stores it. */
export const profileImageUrl = (value?: string | null): string | undefined => {
  if (!value) return undefined
  if (/^https?:\/\//i.test(value)) return value
  const path = value.replace(/^\/+/, '').split('/').map(encodeURIComponent).join('/')
  return `${API_BASE_URL.replace(/\/$/, '')}/images/${path}`
}

/** What is wrong with a picture that someone wants to upload; nothing when it is fine. */
export const validateProfileImage = (file: Pick<File, 'name' | 'size' | 'type'>): string | undefined => {
  if (file.size > PROFILE_IMAGE_MAX_BYTES) return 'Image must be 5MB or smaller'
  const extension = file.name.slice(file.name.lastIndexOf('.') + 1).toLowerCase()
  if (PROFILE_IMAGE_TYPES.includes(file.type) || EXTENSIONS.includes(extension)) return undefined
  return 'Invalid image type. Use JPEG, PNG, GIF, or WEBP'
}
