/*
 * Mails the support address a subject line that begins with the sender's account email, after
 * refusing a request whose subject or message is blank.
 */
import { post, Refusal, text } from '../http/call'
import { accountOf } from '../people/people'
import { sendMail } from '../world'

const SUPPORT_ADDRESS = 'support@orvel.example'

export const support = [
  post('/support/contact', ({ world, userId, body }) => {
    const subject = text(body.subject).trim()
    if (!subject || !text(body.message).trim()) throw new Refusal(400, 'Write a subject and a message.')
    sendMail(world, { to: SUPPORT_ADDRESS, subject: `${accountOf(world, userId).email}: ${subject}` })
    return {}
  }),
]
