import type { DmConversation } from '../records'
import { soundDm } from '../sound-records'
import { at, get, post, put } from './operation'

const named = (dm: DmConversation): DmConversation =>
  dm.display_name ? dm : { ...dm, display_name: dm.title?.trim() || 'Direct message' }

export const dmsApi = {
  list: async () => soundDm.list(await get(at`/dms`)).map(named),
  get: (dmId: string) =>
    get(at`/dms/${dmId}`)
      .then(soundDm.answered)
      .then(named),
  createOrOpen: (userIds: string[], title?: string) =>
    post(at`/dms`, { user_ids: userIds, ...(title ? { title } : {}) })
      .then(soundDm.answered)
      .then(named),
  rename: (dmId: string, title: string) => put<Partial<DmConversation> | null>(at`/dms/${dmId}`, { title }),
}
