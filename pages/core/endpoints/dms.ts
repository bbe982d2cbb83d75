import type { DmConversation } from '../records'
import { at, get, post, put } from './request'

export const dmsApi = {
  list: () => get<DmConversation[]>(at`/dms`),
  get: (dmId: string) => get<DmConversation>(at`/dms/${dmId}`),
  createOrOpen: (userIds: string[], title?: string) =>
    post<DmConversation>(at`/dms`, { user_ids: userIds, ...(title ? { title } : {}) }),
  rename: (dmId: string, title: string) => put<DmConversation>(at`/dms/${dmId}`, { title }),
}
