/** The signed-in account. */
import type { OnboardingStatus } from '@/core/endpoints/account'
import type { CurrentUserAnswer, OrgMembership } from '@/core/records'

import { currentUser, onboardingStatus } from '../people/accounts'
import { del, get, patch, post, text } from '../http/call'
import { hashPassword, requireStrongPassword } from '../people/passwords'
import { accountOf, companyOf, membershipsOf } from '../people/people'
import { requireStepUp, stepUp } from '../people/step-up'
import { endAllSessions, startSession } from '../people/tokens'
import { storeImage } from '../talks/uploads'

export const me = [
  get<CurrentUserAnswer>('/auth/me', ({ world, userId, companyId }) => {
    // The company shown is the one currentUser settles on, which may be none; then company is
    // null.
    const user = currentUser(world, accountOf(world, userId), companyId)
    return { user, company: user.company_id ? companyOf(world, user.company_id) : null }
  }),

  patch('/auth/me', ({ world, userId, companyId, body }) => {
    const account = accountOf(world, userId)
    // A field that isn't sent stays untouched. A blank name keeps the old one, since an account
    // must have a name, while an empty timezone clears it to null.
    if ('name' in body) account.name = text(body.name).trim() || account.name
    if ('timezone' in body) account.timezone = text(body.timezone) || null
    return currentUser(world, account, companyId)
  }),

  get<OrgMembership[]>('/auth/orgs', ({ world, userId }) => membershipsOf(world, userId)),

  get<OnboardingStatus>('/auth/onboarding/status', ({ world, userId }) =>
    onboardingStatus(world, accountOf(world, userId)),
  ),

  post('/auth/onboarding', ({ world, userId }) => {
    const account = accountOf(world, userId)
    // Setting the flag again changes nothing, so a repeated call is harmless.
    account.onboarding_completed = true
    return onboardingStatus(world, account)
  }),

  post<{ profile_image_url: string }>('/auth/me/profile-image', (context) => {
    const account = accountOf(context.world, context.userId)
    // The address is stored on the account and read back from there, so the answer shows what was
    // kept.
    account.profile_image_url = storeImage(context)
    return { profile_image_url: account.profile_image_url }
  }),

  del('/auth/me/profile-image', ({ world, userId }) => {
    accountOf(world, userId).profile_image_url = null
  }),

  post<{ step_up_token: string }>('/auth/me/step-up', stepUp),

  /** Ends every other sign-in of the account; this one goes on with the new pair. */
  post('/auth/me/password', (context) => {
    const { world, userId, body } = context
    // Both checks come before any change: if the step-up is missing or the password too weak, the
    // old password and all sessions stay as they are.
    requireStepUp(context)
    requireStrongPassword(text(body.password))
    const account = accountOf(world, userId)
    account.password_hash = hashPassword(text(body.password))
    // The order matters: the new session has to start after the old ones have ended, or it would
    // be ended along with them.
    endAllSessions(world, userId)
    return startSession(world, account)
  }),
]
