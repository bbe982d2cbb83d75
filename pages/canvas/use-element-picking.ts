/** Pointing at elements of the running canvas, and handing them to an agent's conversation. */
import { useEffect, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { openCanvasArtifact } from '@/chat/place/artifact-panel'
import { useAuth } from '@/core/accounts/auth-provider'
import { isUser } from '@/core/accounts/user-key'
import { useProjects } from '@/core/data/shared-lists'
import type { CanvasDetail } from '@/core/endpoints/canvases'
import { canvasAskThreadPath, type CanvasSelection } from '@/core/markup/canvas-selection'
import { useWindowEvent } from '@/core/use-window-event'
import { canvasEditDraftKey, canvasEditDrafts } from './canvas-edit-drafts'
import type { EditCommand } from './runner/canvas-runner'

interface PickingPlace {
  canvasId: string
  detail: CanvasDetail | null
  reloadKey: number
  fullPage: boolean
}

interface Picked {
  selection: CanvasSelection
  /** Comes a moment later, if at all. */
  image?: string
}

/**
 * The host of the canvas reports what was picked through onSelection, adds the picture through
 * onSelectionImage, and calls onAsk to hand both to the conversation that useAskTarget found.
 */
export function useElementPicking(place: PickingPlace) {
  const { canvasId, detail, reloadKey } = place
  // Until the detail has loaded nothing can be edited and the version is unknown.
  const canEdit = detail?.artifact.can_edit ?? false
  const version = detail?.version.version
  const [editMode, setEditMode] = useState(false)
  const [picked, setPicked] = useState<Picked | null>(null)
  const [editCommand, setEditCommand] = useState<EditCommand>({ command: 'clear', sequence: 0 })
  const target = useAskTarget(place)

  // What was picked belongs to one run of one version.
  const run = JSON.stringify([canvasId, version, canEdit, reloadKey])
  const [knownRun, setKnownRun] = useState(run)
  // A text compares by value, so going from version 3 to 4 is noticed here in the same render,
  // before the old selection could be painted over the new run. Edit mode stays on unless the
  // right to edit is gone.
  if (run !== knownRun) {
    setKnownRun(run)
    setPicked(null)
    if (!canEdit) setEditMode(false)
  }
  // The drafts live in a store outside this component, so they are changed in an effect and not
  // while rendering. It waits until the version is known.
  useEffect(() => {
    if (version !== undefined) canvasEditDrafts.getState().invalidate(canvasId, version)
  }, [canvasId, version])

  const leave = () => {
    setEditMode(false)
    setPicked(null)
  }
  useWindowEvent('keydown', ({ key }) => key === 'Escape' && leave(), editMode)

  const ask = () => {
    if (!picked || !canEdit || !target) return
    // The draft is stored before the conversation opens, so that it is there to be found. If the
    // picture hasn't come yet, the selection goes without it.
    canvasEditDrafts.getState().set(target.draftKey, picked.selection, picked.image)
    setEditMode(false)
    target.open(detail?.artifact.name)
  }

  return {
    editMode,
    hasSelection: picked !== null,
    // Both turning on and turning off drop the selection. The rising sequence makes each clear
    // differ from the one before, even though the command is the same.
    toggle: () => {
      setEditMode(!editMode)
      setPicked(null)
      setEditCommand(({ sequence }) => ({ command: 'clear', sequence: sequence + 1 }))
    },
    /** For the canvas's host. */
    editing: {
      editMode,
      editCommand,
      canAsk: target !== null,
      askTitle: target ? 'Ask agent' : 'A personal project is needed to start an agent chat',
      // Starts a new object, so the picture of the element picked before is not carried over.
      onSelection: (selection: CanvasSelection | null) => setPicked(selection && { selection }),
      // The path ties a picture to its element: one that arrives after another element was picked,
      // or after the selection was dropped, is ignored.
      onSelectionImage: (path: string, image: string) =>
        setPicked((known) => (known?.selection.path === path ? { ...known, image } : known)),
      onAsk: ask,
      onExitEdit: leave,
    },
  }
}

/** The conversation in which an agent is asked: the one beside the canvas, or a new one. */
function useAskTarget({ canvasId, detail, fullPage }: PickingPlace) {
  const { pathname } = useLocation()
  const navigate = useNavigate()
  const { dbUser, activeWorkspaceId: companyId } = useAuth()
  const { projects } = useProjects()
  // Null also covers the time in which the detail, the user or the workspace isn't there yet;
  // asking is off until then.
  if (!detail || !dbUser || !companyId) return null
  const path = canvasAskThreadPath({
    pathname,
    fullPage,
    owner: isUser(dbUser, detail.artifact.owner_user_id),
    appProjectId: detail.artifact.project_id,
    personalProjectId: projects.find((project) => project.is_personal)?.id,
  })
  if (!path) return null
  return {
    draftKey: canvasEditDraftKey(dbUser.id, companyId, path),
    open: (title?: string) => {
      // When the conversation is already beside the canvas the path is the same, and no navigation
      // is needed.
      if (path !== pathname) void navigate(path)
      openCanvasArtifact(canvasId, { title })
      // Put off until the current work is done, as the composer may not be on the page yet.
      setTimeout(focusComposer)
    },
  }
}

/**
 * Takes the first editable element in the document and does nothing if there is none.
 */
const focusComposer = (): void =>
  document.querySelector<HTMLElement>('[contenteditable]:not([contenteditable="false"])')?.focus()
