import { at, get } from './request'

export interface Flow {
  id: string
  version?: { display_name?: string | null; trigger?: unknown } | null
}

export const flowApi = {
  get: (flowId: string) => get<Flow>(at`/flows/${flowId}`),
}
