/** The mentions in what an agent asks. */
import { Fragment, type ReactNode } from 'react'
import { Link } from 'react-router'
import { CanvasIcon } from '@/ui/canvas-icon'
import { useCanvas } from '@/core/data/canvases'
import { mentionLabel } from '@/core/markup/mention-labels'
import { type MentionToken, tokenizeMentions } from '@/core/markup/mentions'
import type { OrgUser } from '@/core/records'
import { formatSkillName, skillDetailPath } from '@/core/skill-paths'
import { listOrgGroups } from '@/ui/members'
import { aiGradientChipStaticClass, mentionLinkClass } from '@/ui/text-styles'
import { lastPathSegment } from '../engine/steps/step-text'
import { FileMention } from '../mentions/file-mention'
import { NamedMention } from '../mentions/mention-elements'
import { drawMention } from '../mentions/render-message-content'

/**
 * A component of its own because useCanvas is a hook: the number of canvas mentions varies with
 * the text, so the hook can't be called from within the loop that draws the tokens. Until the
 * canvas is read, or if it has no name, the chip says "Canvas".
 */
function CanvasMentionName({ canvasId }: { canvasId: string }) {
  const artifact = useCanvas(canvasId).data?.artifact
  const name = artifact?.name || 'Canvas'
  return (
    <span title={name} className={aiGradientChipStaticClass}>
      <CanvasIcon icon={artifact?.metadata?.icon} className="size-3.5" />
      <span className="truncate">{name}</span>
    </span>
  )
}

/**
 * Chooses the drawing by the type of the token. Canvases, skills and files get their own elements,
 * the types listed after them become plain names, and whatever is left goes to drawMention, so a
 * new type of mention ends up there unless it gets a case here.
 */
function drawToken(token: MentionToken, orgUsers: readonly OrgUser[]): ReactNode {
  switch (token.type) {
    case 'canvas':
      return <CanvasMentionName canvasId={token.id} />
    case 'skill':
      // For a slug such as learned/notes the link shows a name made from the last segment, while
      // the title and the target keep the whole slug, which tells apart skills of the same name.
      return (
        <Link to={skillDetailPath(token.slug)} title={token.slug} className={mentionLinkClass}>
          /{formatSkillName(lastPathSegment(token.slug))}
        </Link>
      )
    case 'file':
      return <FileMention path={token.path} label={mentionLabel(token)} />
    case 'schedule':
    case 'flow':
      return <NamedMention title={token.id}>{mentionLabel(token)}</NamedMention>
    case 'group':
    case 'broadcast':
    case 'channel':
    case 'page':
    case 'thread':
      // The label of a group needs the groups themselves, which are gathered from the users passed
      // in.
      return <NamedMention>{mentionLabel(token, { groups: listOrgGroups(orgUsers) })}</NamedMention>
    default:
      return drawMention(token, undefined, { orgUsers })
  }
}

/** The text with each mention drawn as what it is. What a message would open stays closed here. */
export const renderMentionTokens = (text: string, orgUsers: readonly OrgUser[]): ReactNode =>
  tokenizeMentions(text).map((segment, place) => (
    <Fragment key={place}>
      {segment.kind === 'text' ? segment.text : drawToken(segment.token, orgUsers)}
    </Fragment>
  ))
