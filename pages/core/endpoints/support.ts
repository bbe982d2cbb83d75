/*
 * Posts a contact message with its category and subject to `/support/contact`.
 */
import { at, post } from './operation'

interface ContactMessage {
  category: string
  subject: string
  message: string
}

export const supportApi = {
  sendContact: (message: ContactMessage) => post(at`/support/contact`, message),
}
