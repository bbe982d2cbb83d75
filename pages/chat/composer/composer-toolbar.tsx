/*
 * Draws the row of controls of a chat composer and turns clicks in it into calls of the composer's
 * actions. What stands in the row follows from the props: a null model, location or voice state
 * takes that control away, and an edit swaps the model and approval selectors for a cancel button.
 * Handlers are fetched through actions() at the moment of an event, so a memoised drawing that is
 * still on screen reaches the latest ones. Attaching and emoji exist twice, as buttons and as menu
 * items, and the width of the container decides which of the two is visible.
 */
import { ArrowUp, Check, Mic, Paperclip, Plus, Smile, Square } from 'lucide-react'
import { memo, type ReactNode, useRef, useState } from 'react'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { Menu, MenuChoice, MenuChoices, MenuItem, MenuLabel, MenuSeparator } from '@/ui/menu'
import type { ContextUsage } from '../engine/message/chat-message'
import { AGENT_LOCATION_OPTIONS, type AgentLocation, AgentLocationSelector } from './agent-location'
import { ToolApprovalModeSelector } from './approval-mode'
import type { EmojiPlace } from './composer-emoji-picker'
import { ContextUsageMeter } from './context-usage-meter'
import { ChatModelSelector } from './model-selector'
import type { ChatModelType } from './model-type'

/**
 * Null stands for writing a new message. The two other values differ here only in the tooltip of
 * the send button; either one brings the cancel button and the check mark.
 */
type ComposerEditing = 'sent' | 'queued' | null

export interface ToolbarActions {
  /**
   * Gets a new array, which is empty when the input holds no files.
   */
  attach: (files: File[]) => void
  /**
   * The menu passes its own trigger button with 'start', the separate button passes itself with
   * 'end', so the picker opens at whichever of the two is visible.
   */
  openEmojiPicker: (place: EmojiPlace) => void
  chooseModel: (modelType: ChatModelType) => void
  /**
   * Reached from two places: the choices in the narrow menu and the selector beside the send
   * button.
   */
  chooseLocation: (agentType: AgentLocation) => void
  /** Gives the focus back to the text. */
  writeOn: () => void
  /**
   * One call for both directions: the button doesn't say whether it wants to start or to end
   * listening, so the receiver has to know the current state.
   */
  toggleVoice: () => void
  cancelEdit: () => void
  stop: () => void
  send: () => void
}

/** The toolbar is drawn anew only when one of these changes, not with each letter. */
interface ComposerToolbarProps {
  /** Answers those of the composer's latest drawing. */
  actions: () => ToolbarActions
  /**
   * Covers attaching, emoji, the menu and voice. Sending and stopping follow canSend and
   * isStopping instead, and cancelling an edit stays possible throughout.
   */
  isDisabled: boolean
  /**
   * Changes only the wording of the send tooltip. Whether a stop button is there depends on
   * isStopping.
   */
  isProcessing: boolean
  editing: ComposerEditing
  /**
   * Applies to the built-in send button alone; whatever is given as sendSlot has to look after its
   * own state.
   */
  canSend: boolean
  /**
   * React's memo compares props by identity, so an element made anew in each drawing of the parent
   * would have the toolbar drawn again each time. Keep it stable, and sendSlot too.
   */
  leading: ReactNode
  /** Stands in the place of the send button. */
  sendSlot: ReactNode
  /**
   * When false, both the attach button and the menu item are disabled; emoji are not affected.
   */
  attachmentsAllowed: boolean
  /**
   * Without usable numbers the meter draws nothing, but the box around it keeps its minimum width,
   * so the buttons beside it don't shift when the first numbers come.
   */
  contextUsage: ContextUsage | null | undefined
  /** Whose approval mode is shown. */
  projectId: string | null | undefined
  /** Null where there is nothing to choose. */
  modelType: ChatModelType | null
  /**
   * Any value also raises the width below which the small buttons move into the menu to 48rem.
   */
  agentType: AgentLocation | null
  /** Null where the browser can't listen. */
  isListening: boolean | null
  /** Null where nothing can be stopped. */
  isStopping: boolean | null
}

/** The width below which the small buttons move into a menu depends on what else stands beside them. */
const narrowBelow = {
  location: {
    only: 'hidden @max-[48rem]/composer:inline-flex',
    never: '@max-[48rem]/composer:hidden',
  },
  leading: {
    only: 'hidden @max-[42rem]/composer:inline-flex',
    never: '@max-[42rem]/composer:hidden',
  },
  nothing: {
    only: 'hidden @max-[28rem]/composer:inline-flex',
    never: '@max-[28rem]/composer:hidden',
  },
}

/**
 * An edit goes before a running answer: with 'queued' and isProcessing true the result is 'Save
 * queued message edit', not the words about the queue.
 */
const sendTooltip = (editing: ComposerEditing, isProcessing: boolean): string => {
  if (editing) return editing === 'sent' ? 'Save message edit' : 'Save queued message edit'
  return isProcessing ? 'Send another message to the queue' : 'Send message'
}

/**
 * Shows the listening state by icon, label and ring at once.
 */
const VoiceInputButton = (props: {
  isListening: boolean
  disabled: boolean
  onClick: () => void
  className?: string
}) => {
  // Only disabled and onClick remain in the rest and are handed on as they are. isListening is
  // taken out because the button gets it as a label and classes, className because it is merged
  // last.
  const { isListening, className, ...button } = props
  return (
    <IconButton
      {...button}
      size="lg"
      label={isListening ? 'Stop listening' : 'Voice input'}
      className={cn('rounded-full', isListening && 'bg-muted text-foreground ring-2 ring-primary', className)}
    >
      {isListening ? <Square className="fill-current" /> : <Mic />}
    </IconButton>
  )
}

export const ComposerToolbar = memo((props: ComposerToolbarProps) => {
  const { actions, isDisabled, editing, attachmentsAllowed } = props
  // For isListening and isStopping null and false mean different things, so they are compared with
  // null and not tested for truth. With isStopping, null means no stop button, false one that can
  // be clicked, and true one that is visible but disabled.
  const { projectId, modelType, agentType, isListening, isStopping } = props
  // The hidden file input. The attach button and the menu item both open its dialog, so there is a
  // single place where chosen files arrive.
  const chooser = useRef<HTMLInputElement>(null)
  const moreButton = useRef<HTMLButtonElement>(null)
  /** Then the stop button stays when the run has ended: what moved into its place would take a second click. */
  const [isOverStop, setOverStop] = useState(false)
  // The location selector takes the most room and is asked about first: with both an agentType and
  // a leading part the limit is 48rem, with the leading part alone 42rem, with neither 28rem. The
  // two classes of an entry must name the same width, or both sets of buttons, or neither, would
  // show in between. Tailwind finds classes by reading the source, so they have to stand there in
  // full.
  const narrow = narrowBelow[agentType ? 'location' : props.leading ? 'leading' : 'nothing']
  // Browsers open the dialog only in answer to a user's action, so this has to run directly in the
  // click or select handler. While the input is disabled the call does nothing.
  const chooseFiles = () => chooser.current?.click()
  return (
    <div className="flex flex-wrap items-center gap-x-1 gap-y-1.5 px-2 pb-2">
      <input
        ref={chooser}
        type="file"
        multiple
        hidden
        disabled={isDisabled}
        aria-label="Files to attach"
        onChange={({ target }) => {
          // The files are copied into an array before the input is cleared below, because clearing
          // it empties the selection.
          actions().attach([...(target.files ?? [])])
          // The same file can be chosen again.
          target.value = ''
        }}
      />
      {props.leading && (
        // While it loads, nobody knows yet where the buttons behind it will stand.
        <div className="flex items-center has-[output]:[&~button]:invisible @max-[32rem]/composer:w-full">
          {props.leading}
        </div>
      )}
      <Menu
        side="top"
        trigger={
          <IconButton ref={moreButton} label="More actions" disabled={isDisabled} className={narrow.only}>
            <Plus />
          </IconButton>
        }
      >
        <MenuItem icon={<Paperclip />} disabled={!attachmentsAllowed} onSelect={chooseFiles}>
          Attach files
        </MenuItem>
        <MenuItem
          icon={<Smile />}
          onSelect={() => actions().openEmojiPicker({ anchor: moreButton.current!, align: 'start' })}
        >
          Insert emoji
        </MenuItem>
        {agentType && (
          <>
            <MenuSeparator />
            <MenuLabel>Run agent on</MenuLabel>
            <MenuChoices
              value={agentType}
              onValueChange={(value) => actions().chooseLocation(value === 'cloud' ? 'cloud' : 'local')}
            >
              {AGENT_LOCATION_OPTIONS.map(({ value, label }) => (
                <MenuChoice key={value} value={value}>
                  {label}
                </MenuChoice>
              ))}
            </MenuChoices>
          </>
        )}
      </Menu>
      <IconButton
        label="Attach files"
        tooltip={attachmentsAllowed ? 'Attach files' : "Attachments can't be changed while editing"}
        disabled={isDisabled || !attachmentsAllowed}
        onClick={chooseFiles}
        className={narrow.never}
      >
        <Paperclip />
      </IconButton>
      <IconButton
        label="Insert emoji"
        disabled={isDisabled}
        onClick={({ currentTarget }) => actions().openEmojiPicker({ anchor: currentTarget, align: 'end' })}
        className={narrow.never}
      >
        <Smile />
      </IconButton>
      {!editing && (
        <>
          {modelType && (
            <ChatModelSelector
              modelType={modelType}
              onModelTypeChange={(chosen) => actions().chooseModel(chosen)}
            />
          )}
          {projectId && (
            <ToolApprovalModeSelector
              key={projectId}
              projectId={projectId}
              onChosen={() => actions().writeOn()}
            />
          )}
        </>
      )}
      {/* What comes by itself stands at its beginning, where it moves nothing. */}
      <span className="ml-auto" />
      {(isStopping !== null || isOverStop) && (
        <IconButton
          size="lg"
          label="Stop agent response"
          disabled={isStopping !== false}
          onClick={() => actions().stop()}
          onPointerEnter={() => setOverStop(true)}
          onPointerLeave={() => setOverStop(false)}
          className="rounded-full border border-border-strong bg-surface-main text-foreground"
        >
          <Square className="size-3! fill-current" />
        </IconButton>
      )}
      <div className="flex items-center gap-1">
        {editing && (
          <button
            type="button"
            title="Cancel edit (Esc)"
            aria-label="Cancel edit"
            onClick={() => actions().cancelEdit()}
            className="h-7 rounded-full px-3 text-sm text-muted-foreground hover:bg-hover hover:text-foreground"
          >
            Cancel
          </button>
        )}
        {agentType && (
          <div className="flex @max-[48rem]/composer:hidden">
            <AgentLocationSelector
              agentType={agentType}
              onAgentTypeChange={(chosen) => actions().chooseLocation(chosen)}
            />
          </div>
        )}
        <div className="flex min-w-7 items-center justify-center max-sm:hidden @max-[28rem]/composer:hidden">
          <ContextUsageMeter usage={props.contextUsage} />
        </div>
        {isListening !== null && (
          <VoiceInputButton
            isListening={isListening}
            disabled={isDisabled}
            onClick={() => actions().toggleVoice()}
            className={isStopping !== null && !isListening ? '@max-[32rem]/composer:hidden' : ''}
          />
        )}
        {props.sendSlot ?? (
          <IconButton
            size="lg"
            label={editing ? 'Save edit' : 'Send message'}
            tooltip={sendTooltip(editing, props.isProcessing)}
            disabled={!props.canSend}
            onClick={() => actions().send()}
            className="rounded-full bg-primary text-primary-foreground not-aria-disabled:hover:bg-primary not-aria-disabled:hover:text-primary-foreground not-aria-disabled:hover:brightness-110 not-aria-disabled:active:bg-primary"
          >
            {editing ? <Check /> : <ArrowUp />}
          </IconButton>
        )}
      </div>
    </div>
  )
})
