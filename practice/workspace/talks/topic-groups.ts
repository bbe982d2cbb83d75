import { worldPart } from '../world'

/** The groups that were added to a channel; their members of that day are among its people. */
export const topicGroups = worldPart(() => new Map<string, string[]>())
