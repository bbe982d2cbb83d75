import { worldPart } from '../world'

/** What stands behind the placeholders in stored messages, by workspace and placeholder. */
export const personalData = worldPart(() => new Map<string, string>())
