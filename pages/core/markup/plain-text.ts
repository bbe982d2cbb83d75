import { artifactBlocksToText } from './artifact-blocks'
import { mayHoldMarkup } from './entities'
import { mentionLabel, type MentionLookups } from './mention-labels'
import { cutPartialMention, endsInOwnWords, replaceMentions } from './mentions'

/** A whole message, to be copied. */
export const messageToPlainText = (text: string, lookups: MentionLookups = {}): string =>
  mayHoldMarkup(text)
    ? replaceMentions(artifactBlocksToText(text), (token) => mentionLabel(token, lookups))
    : text

/** A message as titles, previews and notifications show it, which may have broken off in its markup. */
export const markupToPlainText = (text: string, lookups: MentionLookups = {}): string =>
  messageToPlainText(mayHoldMarkup(text) && !endsInOwnWords(text) ? cutPartialMention(text) : text, lookups)
