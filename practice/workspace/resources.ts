/** Every call that the practice workspace answers, one file per resource. */
import { unread } from './resources/unread'

export const resources = [...unread]
