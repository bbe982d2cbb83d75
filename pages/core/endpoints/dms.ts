import { senderKeyOf } from '../accounts/user-key'
import type { DmConversation } from '../records'
import { soundDm } from '../sound-records'
import { at, get, post, put } from './operation'

/** With a name, and with the signed-in user under the key that the pages compare with. */
const known = (dm: DmConversation): DmConversation => ({
  ...dm,
  display_name: dm.display_name || dm.title?.trim() || 'Direct message',
  participant_user_ids: dm.participant_user_ids.map(senderKeyOf),
})

export const dmsApi = {
  list: async () => soundDm.list(await get(at`/dms`)).map(known),
  get: (dmId: string) =>
    get(at`/dms/${dmId}`)
      .then(soundDm.answered)
      .then(known),
  createOrOpen: (userIds: string[], title?: string) =>
    post(at`/dms`, { user_ids: userIds, ...(title ? { title } : {}) })
      .then(soundDm.answered)
      .then(known),
  rename: (dmId: string, title: string) => put<Partial<DmConversation> | null>(at`/dms/${dmId}`, { title }),
}
