import { artifactBlocksToText } from './artifact-blocks'
import { mayHoldMarkup } from './entities'
import { mentionLabel, type MentionLookups } from './mention-labels'
import { cutPartialMention, endsInOwnWords, replaceMentions } from './mentions'

/** A message as titles, previews, copies and notifications show it. */
export const markupToPlainText = (text: string, lookups: MentionLookups = {}): string => {
  if (!mayHoldMarkup(text)) return text
  const complete = endsInOwnWords(text) ? text : cutPartialMention(text)
  if (!mayHoldMarkup(complete)) return complete
  return replaceMentions(artifactBlocksToText(complete), (token) => mentionLabel(token, lookups))
}
