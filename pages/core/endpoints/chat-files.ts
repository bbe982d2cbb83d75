import { apiFetchBlob, apiUploadFiles } from '../api/fetch'
import { at, below } from './request'

export const chatFilesApi = {
  /** The storage keys of the files, in their order. */
  uploadChatFiles: (files: File[]) => apiUploadFiles<{ keys: string[] }>('/upload/chat', files),
  fetchChatFile: async (key: string) => apiFetchBlob(below(at`/files`, key.replace(/^\/+/, '').split('/'))()),
}
