/**
 * Mentions in the field where messages are written: small elements that are edited as one letter. Each carries in
 * its data attributes what it stands for, and looks like the chip that the sent message will show.
 */
import type { BroadcastScope } from '@/core/markup/mentions'
import {
  browserTabLabel,
  browserTabMentionToken,
  chromeTabLabel,
  parseChromeTabRef,
} from '@/core/markup/browser-tabs'
import type { BrowserTabRef } from '@/core/markup/browser-tabs'
import { shownFileName } from '@/core/markup/shown-file-name'
import { titleCaseProvider } from '@/core/markup/mention-labels'
import type { IntegrationConnection, OrgGroup, OrgUser, WorkspaceSkill } from '@/core/records'
import { formatSkillName } from '@/core/skill-paths'
import { iconDocument } from '@/ui/foreign-picture'
import {
  aiGradientChipClass,
  aiGradientChipStaticClass,
  chromeGradientChipClass,
  mentionTextClass,
  mutedChipClass,
} from '@/ui/text-styles'
import {
  BUILD_CANVAS_ICON_SVG,
  CHROME_LOGO_SVG,
  GLOBE_ICON_SVG,
  isUsableFaviconUrl,
} from '../mentions/chip-icons'
import { setImageFromLogoCache } from '../mentions/logo-cache'

interface ChipParts {
  /**
   * Ends up as `data-mention-type` on the element and tells the kinds of chips apart.
   */
  type: string
  /** Further data attributes. */
  data?: Record<string, string>
  icon?: Element
  label: string
  title?: string
  look?: string
}

const withIconClass = 'mx-0.5 whitespace-nowrap'

/**
 * All chips are made here, so they share one structure: a span with the bare label, or with an
 * icon followed by the label in a span of its own that can be truncated. The label is set as text,
 * so markup in a person's or a file's name stays plain letters.
 */
function createChip({ type, data, icon, label, title, look = mentionTextClass }: ChipParts): HTMLElement {
  const chip = document.createElement('span')
  // Inside the editable field this keeps the caret out of the chip, so its label can't be changed
  // letter by letter.
  chip.setAttribute('contenteditable', 'false')
  // Its sign stays in front of the name in a text that runs the other way.
  chip.dir = 'auto'
  // Keys in camel case become data attributes, `mentionId` for instance `data-mention-id`. `data`
  // comes last and would win over `mentionType`.
  Object.assign(chip.dataset, { mentionType: type }, data)
  if (title) chip.title = title
  chip.className = look
  if (!icon) {
    chip.textContent = label
    return chip
  }
  const text = document.createElement('span')
  text.className = 'truncate'
  text.textContent = label
  chip.append(icon, text)
  return chip
}

/** Of the drawings that this application holds itself. */
function drawing(svg: string): Element {
  // A template parses the markup without putting it into the page. The drawing has to begin with
  // an element, since the first one is what is returned.
  const template = document.createElement('template')
  template.innerHTML = svg
  return template.content.firstElementChild!
}

function picture(size: string): HTMLImageElement {
  const image = document.createElement('img')
  image.alt = ''
  image.draggable = false
  // The request for the picture does not tell its host which page it was shown on.
  image.referrerPolicy = 'no-referrer'
  image.className = `${size} shrink-0 self-center rounded-xs`
  return image
}

/** As a `ForeignIcon`. */
function siteIcon(size: string, favicon: string): HTMLIFrameElement {
  const frame = document.createElement('iframe')
  // The frame is decoration: it is skipped by the Tab key, hidden from screen readers and lets
  // clicks through to the chip.
  frame.tabIndex = -1
  frame.setAttribute('aria-hidden', 'true')
  frame.setAttribute('sandbox', '')
  frame.srcdoc = iconDocument(favicon)
  frame.className = `${size} pointer-events-none shrink-0 self-center rounded-xs border-0`
  return frame
}

/**
 * A name that is missing or only spaces gives way to the email address. The id is what identifies
 * the person, so two people of the same name stay apart.
 */
export const createUserChip = ({ id, name, email }: Pick<OrgUser, 'id' | 'name' | 'email'>): HTMLElement =>
  createChip({ type: 'user', data: { mentionId: id }, label: `@${name?.trim() || email}` })

export const createGroupChip = ({ id, name }: Pick<OrgGroup, 'id' | 'name'>): HTMLElement =>
  createChip({
    type: 'group',
    data: { groupId: id },
    label: `@${name || 'group'}`,
    title: "Notify this group's members in this conversation",
  })

export const channelChipLabel = (title?: string | null): string => `#${title || 'channel'}`

export const createChannelChip = (id: string, title?: string | null): HTMLElement =>
  createChip({ type: 'channel', data: { channelId: id }, label: channelChipLabel(title) })

export const createAgentChip = (): HTMLElement => createChip({ type: 'orvel', label: '@Orvel' })

export const createBroadcastChip = (scope: BroadcastScope): HTMLElement =>
  createChip({
    type: 'broadcast',
    data: { broadcastScope: scope },
    label: `@${scope}`,
    title: 'Notify everyone in this conversation',
  })

export const createChromeChip = (): HTMLElement =>
  createChip({
    type: 'chrome',
    icon: drawing(CHROME_LOGO_SVG),
    label: 'Chrome',
    title: 'Control your Chrome browser',
    look: `${withIconClass} ${chromeGradientChipClass}`,
  })

/** `value` is that of the mention: the tab's id, and its page if it is known. */
export function createChromeTabChip(value: string): HTMLElement {
  const { tabId, url, favicon } = parseChromeTabRef(value)
  // Without a usable favicon the chip shows the Chrome logo. The data further down keeps the whole
  // `value` and not just the tab's id, so the page goes along with the mention.
  const icon =
    favicon && isUsableFaviconUrl(favicon) ? siteIcon('size-3', favicon.trim()) : drawing(CHROME_LOGO_SVG)
  return createChip({
    type: 'chrome_tab',
    data: { chromeTabId: value },
    icon,
    label: chromeTabLabel(value),
    title: url || `Chrome tab ${tabId}`,
    look: `${withIconClass} ${chromeGradientChipClass}`,
  })
}

const canvasLook = `${withIconClass} ${aiGradientChipStaticClass}`

export const createBuildCanvasChip = (): HTMLElement =>
  createChip({
    type: 'build_canvas',
    icon: drawing(BUILD_CANVAS_ICON_SVG),
    label: 'canvas',
    title: 'Build an interactive canvas',
    look: canvasLook,
  })

export function createCanvasChip({
  id,
  name,
  icon,
}: {
  id: string
  name: string
  icon?: string
}): HTMLElement {
  // Serves as the icon only if `icon` does not begin with a printable ASCII character. '📊' is
  // shown as it is, while a word such as 'chart' or a missing icon leads to the canvas drawing.
  const emoji = document.createElement('span')
  emoji.textContent = icon ?? ''
  return createChip({
    type: 'canvas',
    data: { canvasId: id },
    icon: icon && !/^[ -~]/.test(icon) ? emoji : drawing(BUILD_CANVAS_ICON_SVG),
    label: name || 'Canvas',
    title: name || `Canvas ${id}`,
    look: canvasLook,
  })
}

export function createFileChip(path: string, isFolder: boolean): HTMLElement {
  const shownPath = shownFileName(path)
  const name = shownPath.split('/').findLast((segment) => segment !== '') ?? shownPath
  return createChip({
    type: isFolder ? 'folder' : 'file',
    data: { filePath: path },
    label: `@${name}${isFolder ? '/' : ''}`,
    title: shownPath,
  })
}

export function createBrowserTabChip(tab: BrowserTabRef): HTMLElement {
  const favicon = tab.favicon?.trim() ?? ''
  const icon = isUsableFaviconUrl(favicon) ? siteIcon('size-3.5', favicon) : drawing(GLOBE_ICON_SVG)
  // The slice cuts the opening '<<browser_tab:' and the closing '>>' off the token, so the
  // attribute holds only what stands between them. It has to change together with the form of that
  // token.
  return createChip({
    type: 'browser_tab',
    data: { browserTabEncoded: browserTabMentionToken(tab).slice('<<browser_tab:'.length, -'>>'.length) },
    icon,
    label: browserTabLabel(tab) || 'Browser tab',
    title: tab.url || 'Browser tab',
    look: `${withIconClass} ${mutedChipClass}`,
  })
}

export function createConnectionChip(
  { provider, connection_id, label }: IntegrationConnection,
  logoUrl?: string,
): HTMLElement {
  // Without a URL there is no image element, and `createChip` then makes a chip of plain text.
  const logo = logoUrl ? picture('size-3.5') : undefined
  const chip = createChip({
    type: 'connection',
    data: { connectionSlug: connection_id, connectionProvider: provider },
    ...(logo && { icon: logo }),
    label: label?.trim() || titleCaseProvider(provider),
    title: `${provider} · ${connection_id}`,
    look: `${withIconClass} ${aiGradientChipClass}`,
  })
  // A logo that is to be fetched is shown only in a chip that stands in the page by then.
  if (logo) void setImageFromLogoCache(logo, logoUrl!)
  // Returned without waiting for the logo, so the caller can insert the chip at once and the image
  // is filled in later.
  return chip
}

/**
 * Both ways to a skill chip meet here, so a skill that is known and one that isn't differ only in
 * their label.
 */
const skillChip = (slug: string, label: string): HTMLElement =>
  createChip({
    type: 'skill',
    data: { skillSlug: slug },
    label,
    title: slug,
    look: `${withIconClass} ${aiGradientChipStaticClass}`,
  })

const createSkillChip = ({ slug, name }: Pick<WorkspaceSkill, 'slug' | 'name'>): HTMLElement =>
  skillChip(slug, `/${formatSkillName(name)}`)

/** The workspace may no longer have the skill. */
export function createSkillChipForSlug(slug: string, skills: readonly WorkspaceSkill[]): HTMLElement {
  const skill = skills.find((skill) => skill.slug === slug)
  // For an unknown skill the label comes from the slug's last part: 'team/report' gives '/report'.
  // Without a slash `lastIndexOf` gives -1, the slice starts at 0 and the whole slug is shown. The
  // data keeps the full slug in both cases, so the mention survives.
  return skill ? createSkillChip(skill) : skillChip(slug, `/${slug.slice(slug.lastIndexOf('/') + 1)}`)
}
