import type { DmConversation } from '../records'
import { soundDm } from '../sound-records'
import { at, get, post, put } from './operation'

export const dmsApi = {
  list: () => get(at`/dms`).then(soundDm.list),
  get: (dmId: string) => get(at`/dms/${dmId}`).then(soundDm.answered),
  createOrOpen: (userIds: string[], title?: string) =>
    post(at`/dms`, { user_ids: userIds, ...(title ? { title } : {}) }).then(soundDm.answered),
  rename: (dmId: string, title: string) => put<Partial<DmConversation> | null>(at`/dms/${dmId}`, { title }),
}
