import { at, post } from './request'

interface ContactMessage {
  category: string
  subject: string
  message: string
}

export const supportApi = {
  sendContact: (message: ContactMessage) => post(at`/support/contact`, message),
}
