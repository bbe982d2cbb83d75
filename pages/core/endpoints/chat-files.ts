import { apiFetchBlob, apiUploadFiles } from '../api/fetch'
import { type Abortable, at, below } from './operation'

export const chatFilesApi = {
  /** The storage keys of the files, in their order. */
  uploadChatFiles: (files: File[], options?: Abortable) =>
    apiUploadFiles<{ keys: string[] }>('/upload/chat', files, {}, options),
  fetchChatFile: async (key: string, options?: Abortable) =>
    apiFetchBlob(below(at`/files`, key.replace(/^\/+/, '').split('/'))(), options),
}
