/** Where people write: the editable field with its menus, what waits to be sent with it, and its controls. */
import { Pencil } from 'lucide-react'
import {
  type KeyboardEvent,
  type ReactNode,
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import { useAuth } from '@/core/accounts/auth-provider'
import { useTopics } from '@/core/data/shared-lists'
import { hasBrowserTabDrag, readBrowserTabDrag, syncBrowserAgentContext } from '@/core/markup/browser-tabs'
import type { OrgUser, WorkspaceSkill } from '@/core/records'
import { keptFilesKey } from '@/core/stores/kept-files'
import { shortcutLetter } from '@/core/shortcut-letter'
import { useLatest } from '@/core/use-latest'
import { onceComposed } from '@/core/waiting-keys'
import { mayTakeFocus } from '@/core/writing-place'
import { useIntegrationConnections } from '@/integrations/use-integration-connections'
import { useIntegrationLogos } from '@/integrations/use-integration-logos'
import { useWorkspaceSkills } from '@/skills/skills-list'
import { NOBODY } from '@/ui/members'
import { cn } from '@/ui/cn'
import { Spinner } from '@/ui/spinner'
import { FailureNote } from '@/ui/states'
import { composerTextClass } from '@/ui/text-styles'
import type { ContextUsage } from '../engine/message/chat-message'
import type { AgentLocation } from './agent-location'
import { AttachmentPreviewGrid } from './attachment-tiles'
import { createBrowserTabChip, createCanvasChip, createFileChip } from './chips'
import { ComposerEmojiPicker, type EmojiPlace } from './composer-emoji-picker'
import { ComposerField } from './composer-field'
import { ComposerToolbar, type ToolbarActions } from './composer-toolbar'
import { hasCanvasDrag, readCanvasDrag } from '../media/drag-data'
import { attachableFiles, classifyComposerDrop } from './drops'
import { type ChipLookups, serializeEditor } from './editor-markup'
import { isBlankText } from './field-lines'
import type { ChatModelType } from './model-type'
import { usePendingFiles } from './pending-files'
import { RotatingComposerHints } from './rotating-hints'
import { useSpeechRecognition } from './speech'
import { SuggestionMenu, suggestionRowId } from './suggestion-menu'
import { useDrops } from './use-drops'
import type { SpecialMentions } from './menu-items'
import { useSuggestions } from './use-suggestions'
import './composer-editor.css'
import { composerBrowserTabStore, consumeBrowserTabs } from './waiting-browser-tabs'

/** What a screen answers when it can't send now: the files then stay where they are, as the text does. */
export type SubmitAnswer = void | 'not taken'

export interface ChatComposerProps {
  /** Message markup. The screen owns it. */
  value: string
  /**
   * Gets the whole text after an edit in the field, and also when a spoken transcript is added.
   */
  onChange: (text: string) => void
  /** A screen that learns only later that nothing was sent, after a failed upload say, answers with a promise. */
  onSubmit: (
    event: { preventDefault: () => void },
    files: File[],
    text: string,
  ) => SubmitAnswer | Promise<SubmitAnswer>

  /** The chat session can send, or will as soon as it is there. */
  isConnected: boolean
  /**
   * Keeps the field open for writing while the connection is away, unlike a plain missing
   * connection, which closes it.
   */
  isConnecting?: boolean
  /** The agent is busy. */
  isProcessing?: boolean
  isDisabled?: boolean
  placeholder?: string | undefined

  orgUsers?: readonly OrgUser[]
  /** Whose files can be mentioned, and whose approval mode is shown. */
  mentionProjectId?: string | null | undefined
  /** What can be mentioned besides people, files, channels and connections. */
  mentions?: SpecialMentions | undefined
  /** Others are marked as not being in the channel. */
  topicMemberUserIds?: ReadonlySet<string> | undefined
  /**
   * Governs three things together: whether skills are loaded for chips, whether the menu suggests
   * them and whether the rotating hints mention them.
   */
  enableSkillSuggestions?: boolean

  /** Names the conversation: a new one takes the focus, and each keeps the files that were attached in it. */
  focusKey?: string | null | undefined
  /** Whoever calls for the page again means to write there. */
  visit?: object | undefined

  /** A message whose text is being written anew. */
  edit?: ComposerEdit | null | undefined
  onCancelEdit?: (() => void) | undefined

  /** Offered with a way to change it. */
  agentType?: AgentLocation
  onAgentTypeChange?: ((agentType: AgentLocation) => void) | undefined
  modelType?: ChatModelType
  onModelTypeChange?: ((modelType: ChatModelType) => void) | undefined
  /**
   * Takes only the mode control away: the toolbar gets no project, while mentions go on using
   * `mentionProjectId`.
   */
  hideProjectMode?: boolean
  contextUsage?: ContextUsage | null | undefined

  /** While the agent can be stopped. */
  onStop?: (() => void) | undefined
  /**
   * Counts only together with `onStop` and outside an edit. Otherwise the toolbar gets null in its
   * place.
   */
  isStopping?: boolean

  headerSlot?: ReactNode
  /** A line below the field, in the room that is there: it moves nothing when it comes. */
  note?: string | undefined
  toolbarLeading?: ReactNode
  sendSlot?: ReactNode | ((state: { submit: () => void; canSend: boolean }) => ReactNode)
}

/**
 * The kind decides about attachments. With 'queued' they can be added and are handed over on
 * submit as for a new message; with 'sent' the waiting files are hidden, none can be added and
 * submitting leaves them alone.
 */
export interface ComposerEdit {
  /** A sent message keeps the files that it has. */
  kind: 'sent' | 'queued'
  messageId: string
  /** Why it could not be changed. */
  error?: string | null
  isSaving?: boolean
}

const NO_SKILLS: readonly WorkspaceSkill[] = []
const NO_FILES: readonly File[] = []

const FOLDER_NOTICE = "A folder can't be attached. Add the files in it instead."

/** Marking the errors of a longer text takes the browser as long as all else that it does for a letter. */
const LONGEST_SPELLED = 50_000

/**
 * `onSubmit` expects an event that can be prevented, but sending starts from keys and buttons
 * here, so there is no default to stop.
 */
const submitEvent = { preventDefault: () => {} }

const DropHint = () => (
  <div className="pointer-events-none absolute inset-0 z-30 flex items-center justify-center rounded-[inherit] bg-primary-soft/90 text-base font-medium text-primary">
    Drop files here
  </div>
)

const EditHeader = ({ kind, error, isSaving }: ComposerEdit) => (
  <div className="flex items-center gap-2 px-4 pt-2.5 text-sm text-muted-foreground">
    <Pencil className="size-3.5" />
    {kind === 'sent' ? 'Editing message' : 'Editing queued message'}
    {isSaving && (
      <output className="ml-auto flex animate-[veil-in_150ms_300ms_both] items-center gap-1.5">
        <Spinner label="" className="size-3.5" />
        Saving…
      </output>
    )}
    {error && (
      <span role="alert" className="ml-auto max-w-2/3 text-danger">
        {error}
      </span>
    )}
  </div>
)

/** What chips are named after, as far as it is loaded. */
function useChipLookups(orgUsers: readonly OrgUser[], value: string, enableSkills: boolean): ChipLookups {
  const skills = useWorkspaceSkills({ enabled: enableSkills })
  const { connections } = useIntegrationConnections()
  const { getLogo } = useIntegrationLogos()
  // Channels are asked for only once the text holds a '#' or a channel mention, so most
  // conversations can do without the request.
  const { topics: channels } = useTopics({ enabled: /#|<<channel:/.test(value) })
  return useMemo(
    () => ({ orgUsers, skills: enableSkills ? skills : NO_SKILLS, connections, getLogo, channels }),
    [orgUsers, skills, enableSkills, connections, getLogo, channels],
  )
}

/**
 * The text lives in two places: `value` with the screen and the editable element run by
 * `ComposerField`. Typing goes from the field through `onEdit` to `onChange`; a value that the
 * screen sets goes back through `load`. React renders the element without children, and what is in
 * it must be changed through the field.
 */
export function ChatComposer({
  value,
  isConnected,
  isConnecting = false,
  isProcessing = false,
  isDisabled = false,
  placeholder = 'Type a message…',
  orgUsers = NOBODY,
  mentionProjectId,
  topicMemberUserIds,
  mentions,
  focusKey,
  visit,
  edit,
  enableSkillSuggestions = false,
  agentType = 'local',
  modelType = 'default',
  ...props
}: ChatComposerProps) {
  const { dbUser, activeWorkspaceId } = useAuth()
  const editor = useRef<HTMLDivElement>(null)
  const fieldRef = useRef<ComposerField | null>(null)
  // Keeps one identity for all renders and reads the ref only when called, because the field is
  // made in a layout effect after the first render.
  const field = useCallback(() => fieldRef.current, [])
  // Holds the way back to the caret that was remembered when the emoji picker opened. Until then
  // it does nothing.
  const goOnWriting = useRef(() => {})
  const [isEmpty, setEmpty] = useState(true)
  const [notice, setNotice] = useState<string | null>(null)
  const [emojiPlace, setEmojiPlace] = useState<EmojiPlace | null>(null)

  // `isDisabled` wins over everything. Otherwise either a connection or an attempt at one is
  // enough: not connected but connecting leaves the field open, neither of them closes it.
  const inputDisabled = isDisabled || !(isConnected || isConnecting)
  const editing = edit?.kind ?? null
  const attachmentsAllowed = editing !== 'sent'

  const files = usePendingFiles(keptFilesKey(dbUser?.id, activeWorkspaceId, focusKey))
  // A sent message keeps the files that it has: those here wait for the message that was begun before the edit.
  const filesToSend = editing === 'sent' ? NO_FILES : files.files
  // Stays true during a reconnect as long as there is text or a file, so the screen can be asked
  // to send at that time and may answer 'not taken'.
  const canSend = !inputDisabled && (!isEmpty || filesToSend.length > 0)

  const lookups = useChipLookups(orgUsers, value, enableSkillSuggestions)
  const suggestions = useSuggestions({
    field,
    lookups,
    projectId: mentionProjectId,
    enableSkills: enableSkillSuggestions,
    mentions,
  })
  const { detectMenuTrigger, close: closeMenu } = suggestions
  const { getLogo } = lookups
  const rowLookups = useMemo(
    () => ({ getLogo, memberIds: topicMemberUserIds }),
    [getLogo, topicMemberUserIds],
  )

  // The button, a paste and a drop all come through here, so the rules for when files are accepted
  // stand in one place. An empty list returns early and does not move the focus.
  const addFiles = (added: readonly File[]) => {
    if (inputDisabled || !attachmentsAllowed || added.length === 0) return
    files.add(added)
    fieldRef.current!.focus()
  }
  const attachFrom = (transfer: DataTransfer) => {
    const { files, hasFolders } = attachableFiles(transfer)
    addFiles(files)
    // Set on both outcomes, so attaching plain files clears the notice that an earlier folder left
    // behind. When files and folders come together, the files are added and the notice still
    // appears.
    setNotice(hasFolders ? FOLDER_NOTICE : null)
  }
  // The field outlives a single render, so it reaches its lookups and handlers through
  // `useLatest`. Handing it the plain object would make the effect below dispose of the field and
  // build another on each render.
  const context = useLatest({
    lookups,
    onEdit: (text: string) => {
      // Emptiness is read from the field itself, as `value` still holds the text from before this
      // edit. Any edit also clears a notice about folders.
      setEmpty(fieldRef.current!.isEmpty)
      setNotice(null)
      props.onChange(text)
      detectMenuTrigger()
    },
    onPasteFiles: attachFrom,
  })
  // Has to stand before the effect that loads `value`: layout effects run in the order in which
  // they are declared, and that one expects `fieldRef` to be filled.
  useLayoutEffect(() => {
    const made = new ComposerField(editor.current!, context)
    fieldRef.current = made
    return () => made.dispose()
  }, [context])
  useLayoutEffect(() => {
    const field = fieldRef.current!
    // A false answer ends the effect, so the emptiness and the menu stay as they are. Otherwise
    // the text came from outside, for example a draft or the empty value after sending, and the
    // state has to follow it.
    if (!field.load(value)) return
    setEmpty(field.isEmpty)
    if (value === '') closeMenu()
  }, [value, closeMenu])
  // Names and logos can load after the text that mentions them, so the field is given each new set
  // of lookups.
  useEffect(() => fieldRef.current!.refresh(lookups), [lookups])
  useEffect(() => {
    // The browser reports moves of the caret on the document. Listening there lets the menu follow
    // arrow keys and clicks, and not only typing.
    document.addEventListener('selectionchange', detectMenuTrigger)
    return () => document.removeEventListener('selectionchange', detectMenuTrigger)
  }, [detectMenuTrigger])

  // Joins conversation and edited message into one key: conversation 'a' gives 'a|undefined', and
  // editing message 'm1' in it gives 'a|m1'. Starting or leaving an edit therefore counts as a new
  // reason to focus. With neither of the two it is null and the focus is left alone.
  const wantsFocus = focusKey || edit ? `${focusKey}|${edit?.messageId}` : null
  const hadFocus = useRef<{ wantsFocus: string; visit: object | undefined }>(null)
  useEffect(() => {
    const { current: had } = hadFocus
    // A pair of key and visit is served once. When the field closes and opens again after a lost
    // connection, the effect runs anew but does not pull the focus back from where the person has
    // gone since.
    if (!wantsFocus || inputDisabled || (had?.wantsFocus === wantsFocus && had.visit === visit))
      return undefined
    return onceComposed(() => {
      // Noted only when the callback runs, so an effect that is cleaned up before that can try
      // again. It is noted before `mayTakeFocus` is asked, so a refusal is final for this key and
      // visit.
      hadFocus.current = { wantsFocus, visit }
      const field = fieldRef.current!
      if (!mayTakeFocus(field.element)) return
      field.focus()
      field.caretToEnd()
    })
  }, [wantsFocus, visit, inputDisabled])

  const browserTabs = composerBrowserTabStore(({ browserTabs }) => browserTabs)
  useEffect(() => {
    // While the field is closed the tabs stay in the store. The effect depends on `inputDisabled`
    // as well, so they are put in as soon as the field opens.
    if (inputDisabled || browserTabs.length === 0) return
    for (const tab of consumeBrowserTabs()) fieldRef.current!.insertChipAtCaret(createBrowserTabChip(tab))
  }, [browserTabs, inputDisabled])

  const insertChip = (chip: HTMLElement) => fieldRef.current!.insertChipAtCaret(chip)
  /** Files that are let go anywhere over the page of the conversation are for its composer. */
  const dropZoneRef = useRef<HTMLElement | null>(null)
  // The zone is the nearest ancestor marked as the composer's root, or the box itself where there
  // is none. On unmount React passes null, which clears the ref.
  const findDropZone = useCallback((box: HTMLElement | null) => {
    dropZoneRef.current = box?.closest<HTMLElement>('[data-chat-composer-root]') ?? box
  }, [])
  const heldOver = useDrops({
    zone: dropZoneRef,
    isDisabled: inputDisabled,
    // The kinds are tried from the most particular to the most general. A canvas drag ends here
    // even if it can't be read, whereas a browser tab that can't be read goes on to
    // `classifyComposerDrop`.
    onDrop: (transfer) => {
      if (hasCanvasDrag(transfer)) {
        const canvas = readCanvasDrag(transfer)
        if (canvas) insertChip(createCanvasChip(canvas))
        return
      }
      const tab = hasBrowserTabDrag(transfer) ? readBrowserTabDrag(transfer) : null
      if (tab) {
        insertChip(createBrowserTabChip(tab))
        return
      }
      const drop = classifyComposerDrop(transfer)
      if (drop.kind === 'project-file') insertChip(createFileChip(drop.path, drop.isFolder))
      else if (drop.kind === 'os-files') attachFrom(transfer)
    },
  })

  // Enter, the toolbar's button and a `sendSlot` all end up here. The text is taken from the
  // editable element and not from `value`, so it holds what stands there at this moment.
  const submit = () => {
    // An empty last line is held open by a sign that nobody has written.
    const text = serializeEditor(editor.current!).replace(/\n\u200b$/, '\n')
    // Checked again here because Enter does not look at `canSend`. Blank text may still go out
    // when a file goes with it.
    if (isBlankText(text) && filesToSend.length === 0) return
    syncBrowserAgentContext(text)
    // The screen gets a copy of the list, so what happens to the waiting files afterwards does not
    // change what it was given.
    const answer = props.onSubmit(submitEvent, [...filesToSend], text)
    closeMenu()
    // A refusal leaves the files where they are. An edit of a sent message was submitted without
    // the waiting files, so it must not take them away either.
    if (answer === 'not taken' || editing === 'sent') return
    // From here the files are out of the composer's hands until `settle` tells whether they were
    // sent. It is called with true or false on each path below.
    const settle = files.take()
    // An answer of undefined means that the message was taken at once. What is left after this is
    // a promise.
    if (!answer) {
      settle(true)
      return
    }
    answer.then(
      (later) => settle(later !== 'not taken'),
      (error: unknown) => {
        console.warn('[chat] A message was not sent:', error)
        settle(false)
      },
    )
  }
  const cancelEdit = () => props.onCancelEdit?.()

  // The order of the branches is the rule. A chip before the caret is deleted first; then an open
  // menu gets the key, so Enter can pick a suggestion instead of sending, and Escape can close the
  // menu before it cancels an edit. Only a key that no branch took is left to the browser.
  const handleComposerKeyDown = (event: KeyboardEvent) => {
    const { key, shiftKey, nativeEvent } = event
    // The keys of a running composition belong to the input method.
    if (nativeEvent.isComposing || nativeEvent.keyCode === 229) return
    const field = fieldRef.current!
    const letter = shortcutLetter(nativeEvent)
    // Alt is ruled out because AltGr arrives as Ctrl with Alt on Windows, and a letter typed that
    // way is no shortcut.
    const hasCommand = (event.ctrlKey || event.metaKey) && !event.altKey
    // Starts as true, and only the last branch takes it back. The first two conditions do their
    // work while they are tested, so their own branches have nothing left to do.
    let isHandled = true
    if (key === 'Backspace' && !hasCommand && field.deleteChipBeforeCaret()) isHandled = true
    else if (suggestions.handleKey(key)) isHandled = true
    else if (key === 'Escape' && editing) cancelEdit()
    else if (key === 'Enter' && shiftKey) field.insertLineBreak()
    else if (key === 'Enter') submit()
    else if (hasCommand && letter === 'z' && !shiftKey) field.undo()
    else if (hasCommand && (letter === 'z' || letter === 'y')) field.redo()
    else isHandled = false
    if (isHandled) event.preventDefault()
  }

  const voice = useSpeechRecognition((transcript) => {
    const said = transcript.trim()
    // Added to the end of the text whatever the caret's position: 'Hello' and ' there ' give
    // 'Hello there', and a blank text is replaced. It goes by way of the screen, and the field
    // loads it when it comes back as `value`.
    if (said) props.onChange(value.trim() ? `${value} ${said}` : said)
  })
  // Words that are still being recognized are never part of the text. They show as the hint, which
  // is visible only in an empty field.
  const interim = voice.isListening ? voice.interimTranscript : ''

  const closeEmojiPicker = (goesOnWriting: boolean) => {
    setEmojiPlace(null)
    if (goesOnWriting) goOnWriting.current()
  }
  const openEmojiPicker = (place: EmojiPlace) => {
    // A second press on the button closes the picker and returns to the remembered caret.
    if (emojiPlace) {
      closeEmojiPicker(true)
      return
    }
    // Remembered before the picker is shown, while the selection is still the one in the field.
    goOnWriting.current = fieldRef.current!.rememberCaret()
    setEmojiPlace(place)
  }

  // The first state that applies wins: reconnecting, then not connected, then words being
  // recognized, then the placeholder. A disabled composer skips the two about the connection. The
  // result also serves as the field's accessible name.
  let hint = placeholder
  if (!isDisabled && isConnecting) hint = 'Reconnecting…'
  else if (!isDisabled && !isConnected) hint = 'Connect to send messages…'
  else if (interim) hint = interim
  // The rotating hints take turns only with the plain placeholder. A message about the connection
  // or the words being recognized has to stand still.
  const showsHints = isConnected && !isConnecting && !isDisabled && !interim

  const { sendSlot, onModelTypeChange, onAgentTypeChange, onStop } = props
  const writeOn = () => fieldRef.current!.focus()
  // The toolbar gets a function that leads to the current actions, so its handlers work with the
  // state of the latest render.
  const actions = useLatest<ToolbarActions>({
    attach: addFiles,
    openEmojiPicker,
    chooseModel: (chosen: ChatModelType) => {
      onModelTypeChange?.(chosen)
      writeOn()
    },
    chooseLocation: (chosen: AgentLocation) => {
      onAgentTypeChange?.(chosen)
      writeOn()
    },
    writeOn,
    toggleVoice: voice.toggleListening,
    cancelEdit,
    stop: () => {
      // The button goes with the run, and would take the focus with it.
      fieldRef.current!.focus()
      onStop?.()
    },
    send: submit,
  })
  return (
    <div className="@container/composer">
      <div
        ref={findDropZone}
        data-composer
        className={cn(
          'relative rounded-2xl border border-border-strong bg-surface-raised shadow-raised transition-colors',
          'focus-within:border-primary',
          editing && 'border-primary/50',
          heldOver && 'border-primary',
          inputDisabled && 'border-border',
        )}
      >
        {edit && <EditHeader {...edit} />}
        {props.headerSlot && <div className="px-4 pt-2.5">{props.headerSlot}</div>}
        {suggestions.isOpen && (
          <SuggestionMenu
            key={suggestions.trigger}
            id={suggestions.listId}
            label={suggestions.trigger === '/' ? 'Skills' : 'Mentions'}
            items={suggestions.items}
            activeIndex={suggestions.activeIndex}
            lookups={rowLookups}
            onPick={suggestions.pick}
            onHover={suggestions.setActiveIndex}
          />
        )}
        <output className="sr-only">{suggestions.isOpen && `${suggestions.items.length} suggestions`}</output>
        {heldOver && createPortal(<DropHint />, heldOver)}
        {(voice.error ?? notice) && (
          <FailureNote className="mx-3 mt-3 text-sm">{voice.error ?? notice}</FailureNote>
        )}
        {isConnecting && !isConnected && !isDisabled && !isEmpty && (
          <output className="block px-4 pt-2.5 text-sm text-muted-foreground">
            Reconnecting… Your message stays here until you can send it.
          </output>
        )}
        <AttachmentPreviewGrid
          files={filesToSend}
          onRemove={(place) => {
            files.removeAt(place)
            // The button goes with its file, and would take the focus with it.
            fieldRef.current!.focus()
          }}
        />
        <div className={cn('relative px-4 py-3', composerTextClass)}>
          {isEmpty && (
            <div aria-hidden className="pointer-events-none absolute inset-x-4 text-faint-foreground">
              {showsHints ? (
                <RotatingComposerHints key={hint} primary={hint} enableSkills={enableSkillSuggestions} />
              ) : (
                <span className="block truncate">{hint}</span>
              )}
            </div>
          )}
          <div
            ref={editor}
            // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- a textarea holds no chips
            role="textbox"
            tabIndex={inputDisabled ? -1 : 0}
            aria-multiline
            aria-label={hint}
            aria-disabled={inputDisabled}
            aria-autocomplete="list"
            aria-haspopup="listbox"
            aria-controls={suggestions.isOpen ? suggestions.listId : undefined}
            aria-activedescendant={
              suggestions.activeIndex >= 0
                ? suggestionRowId(suggestions.listId, suggestions.activeIndex)
                : undefined
            }
            contentEditable={inputDisabled ? false : 'plaintext-only'}
            suppressContentEditableWarning
            spellCheck={value.length < LONGEST_SPELLED}
            dir="auto"
            onClick={detectMenuTrigger}
            onKeyDown={handleComposerKeyDown}
            className="composer-editor"
          />
        </div>
        <ComposerToolbar
          actions={actions}
          isDisabled={inputDisabled}
          isProcessing={isProcessing}
          editing={editing}
          canSend={canSend}
          leading={props.toolbarLeading}
          sendSlot={
            typeof sendSlot === 'function' ? sendSlot({ submit: () => actions().send(), canSend }) : sendSlot
          }
          attachmentsAllowed={attachmentsAllowed}
          contextUsage={props.contextUsage}
          projectId={props.hideProjectMode ? null : mentionProjectId}
          modelType={onModelTypeChange ? modelType : null}
          agentType={!editing && onAgentTypeChange ? agentType : null}
          isListening={voice.isSupported ? voice.isListening : null}
          isStopping={!editing && onStop ? (props.isStopping ?? false) : null}
        />
        {props.note && (
          <p className="absolute inset-x-4 top-full truncate text-xs/4 text-muted-foreground">{props.note}</p>
        )}
      </div>
      {emojiPlace && (
        <ComposerEmojiPicker
          {...emojiPlace}
          onPick={(emoji) => {
            // The caret has to be back in the field first, because the emoji goes in where the
            // caret is.
            closeEmojiPicker(true)
            fieldRef.current!.insertText(emoji)
          }}
          onClose={closeEmojiPicker}
        />
      )}
    </div>
  )
}
