/** The tiles of the small call. Their elements stay as long as their people, so that no picture starts anew. */
import { avatarLook } from '@/core/theme/avatar-color'
import { nameInitials } from '@/ui/members'
import { identityOfTile } from '../room/pop-out-tiles'
import { element, icon } from './pip-element'

/**
 * The id ties a participant to an element: updatePipGrid looks up a standing tile by it, so it has
 * to stay the same from one update to the next.
 */
export interface PipParticipant {
  /** The tile's: somebody may have two. */
  id: string
  name: string
  imageUrl?: string | undefined
  audioEnabled: boolean
  hasVideo: boolean
  isScreenShare: boolean
  isOverflow: boolean
  overflowCount: number
}

/**
 * newTile puts this id on the video or img, so the media element can be found from the tile's id
 * alone. An overflow tile has no such element.
 */
export const pipTileVideoId = (tileId: string): string => `orvel-pip-tile-video-${tileId}`

/**
 * Two tiles stand in one column, four in two columns, and five or more in three.
 */
const pipGridColumnsForCount = (count: number): number => (count <= 2 ? 1 : count <= 4 ? 2 : 3)

/**
 * Makes only the parts that last as long as the tile. Whatever may change between updates is left
 * to fillTile.
 */
function newTile(target: Document, { id, isOverflow }: PipParticipant, kind: 'video' | 'img'): HTMLElement {
  const tile = element(target, 'div', { className: 'orvel-pip-tile', dataset: { tileId: id } })
  if (isOverflow) {
    tile.append(element(target, 'span', { className: 'orvel-pip-overflow' }))
    return tile
  }
  const media =
    kind === 'video'
      ? element(target, 'video', { autoplay: true, muted: true, playsInline: true })
      : element(target, 'img', { alt: '' })
  media.id = pipTileVideoId(id)
  media.className = 'orvel-pip-media'
  // fillTile reads these three by position, so their order here and there must agree.
  tile.append(
    media,
    element(target, 'div', { className: 'orvel-pip-avatar' }),
    element(target, 'div', { className: 'orvel-pip-label' }),
  )
  return tile
}

function fillTile(tile: HTMLElement, participant: PipParticipant): void {
  const { id, name, imageUrl, audioEnabled, hasVideo, isScreenShare, isOverflow, overflowCount } = participant
  const target = tile.ownerDocument
  if (isOverflow) {
    const count = overflowCount || 0
    tile.title = `${count} more participant${count === 1 ? '' : 's'}`
    tile.firstElementChild!.textContent = `+${count}`
    return
  }
  tile.title = name
  tile.toggleAttribute('data-screen', isScreenShare)
  const [media, avatar, label] = tile.children as unknown as [HTMLElement, HTMLElement, HTMLElement]
  media.hidden = !hasVideo
  avatar.hidden = hasVideo
  Object.assign(avatar.style, avatarLook(identityOfTile(id)))
  // Avatar and label are rebuilt at each update, but the media element is only hidden or shown,
  // which leaves a playing video alone.
  avatar.replaceChildren(imageUrl ? element(target, 'img', { src: imageUrl, alt: '' }) : nameInitials(name))

  const status = isScreenShare ? icon(target, 'monitorUp') : element(target, 'i')
  if (audioEnabled) status.setAttribute('data-on', '')
  const text = isScreenShare ? `${name} · Presenting` : name
  label.replaceChildren(status, element(target, 'span', {}, text))
}

/** Puts the children in place, and moves none that stands there already: a moved video starts anew. */
function place(parent: Element, children: readonly Element[]): void {
  // Leavers go first, so that those behind them move up by themselves: from a, b, c to a, c,
  // removing b already puts c at index 1, and it needs no insertion.
  Array.from(parent.children)
    .filter((child) => !children.includes(child))
    .forEach((child) => child.remove())
  children.forEach((child, at) => {
    if (parent.children[at] !== child) parent.insertBefore(child, parent.children[at] ?? null)
  })
}

/**
 * Finds or makes a tile for each participant, fills it, then sorts the tiles into frames. Without
 * the video area in the document it does nothing.
 */
export function updatePipGrid(target: Document, participants: readonly PipParticipant[]): void {
  const area = target.getElementById('orvel-pip-video-area')
  if (!area) return
  const kind = area.dataset.kind === 'img' ? 'img' : 'video'
  const known = new Map(
    [...area.querySelectorAll<HTMLElement>('.orvel-pip-tile')].map((tile) => [tile.dataset.tileId, tile]),
  )
  const tiles = participants.map((participant) => {
    const tile = known.get(participant.id) ?? newTile(target, participant, kind)
    fillTile(tile, participant)
    return tile
  })

  const frames = [
    ...area.querySelectorAll<HTMLElement>('.orvel-pip-row, .orvel-pip-focus, .orvel-pip-filmstrip'),
  ]
  // Reuses the frame of that class at that index, since a new frame would force its tiles to move.
  // The match is on the whole class name, so a frame can carry no second class.
  const frame = (className: string, at = 0) =>
    frames.filter((one) => one.className === className)[at] ?? element(target, 'div', { className })
  // Only the first shared screen gets the focus frame. Further ones join the filmstrip with the
  // people.
  const shared = participants.findIndex(({ isScreenShare }) => isScreenShare)
  const arrangement: [frame: HTMLElement, tiles: HTMLElement[]][] = []
  if (shared >= 0) {
    const others = tiles.filter((_, at) => at !== shared)
    arrangement.push([frame('orvel-pip-focus'), [tiles[shared]!]])
    if (others.length > 0) arrangement.push([frame('orvel-pip-filmstrip'), others])
  } else {
    const columns = pipGridColumnsForCount(tiles.length)
    // Five tiles give three columns: start is 0 and then 3, so row 0 takes three tiles and row 1
    // the other two.
    for (let start = 0; start < tiles.length; start += columns)
      arrangement.push([frame('orvel-pip-row', start / columns), tiles.slice(start, start + columns)])
  }
  // The reactions float over all of it.
  const reactions = target.getElementById('orvel-pip-reactions')
  // place removes every child that isn't listed, so the reactions have to be named here to
  // survive, and last to come after the frames.
  place(area, [...arrangement.map(([one]) => one), ...(reactions ? [reactions] : [])])
  for (const [one, own] of arrangement) place(one, own)
}
