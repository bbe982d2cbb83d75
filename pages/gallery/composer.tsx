/*
 * Shows the message composer and the pieces around it, from queued messages to the welcome screen,
 * without a workspace or a connection. A small wrapper holds the typed text, so each sample can be
 * written in on its own. The people come in as props, and the same ids appear in mentions, queued
 * messages and typing notices. The account context is filled with nulls.
 */
import { type ComponentProps, useState } from 'react'
import { ChatComposer } from '@/chat/composer/chat-composer'
import { ChatWelcomeScreen } from '@/chat/messages/chat-welcome-screen'
import { QueuedMessagesPanel } from '@/chat/composer/queued-messages-panel'
import { ContextUsageMeter } from '@/chat/composer/context-usage-meter'
import { TypingIndicator } from '@/chat/composer/typing-indicator'
import type { ChatMessage } from '@/chat/engine/message/chat-message'
import { AuthContext, type AuthContextValue } from '@/core/accounts/auth-provider'
import type { OrgUser } from '@/core/records'
import { Button } from '@/ui/button'
import { Chapter, Specimen } from './specimen'

/**
 * Has no workspace and no user, so nothing here can depend on a real account. It is cast where it
 * is provided, and fields not listed are undefined.
 */
const nobody = { activeWorkspaceId: null, isSwitchingWorkspace: false, dbUser: null, company: null }

/**
 * Ids follow the place in the list, `u0` to `u3`, and other samples refer to them, so a new name
 * belongs at the end. All four share the group `g`, which the first composer's text mentions.
 */
const orgUsers = ['Mina Kovacs', 'Jonas Oduya', 'Teo Engel', 'Ines Duarte'].map((name, n) => ({
  id: `u${n}`,
  name,
  email: `${n}@example.com`,
  groups: [{ id: 'g', name: 'Design' }],
})) as OrgUser[]

/**
 * The number becomes the last digit of the id, so it has to be a single digit for the id to keep
 * its length. The time is fixed at the epoch, and the sender `u0` is also the panel's current
 * user.
 */
const queued = (n: number, message: string): { userMessage: ChatMessage } => ({
  userMessage: {
    id: `01a6dba7-886e-407e-a4b0-99e98fa676d${n}`,
    message,
    timestamp: new Date(0),
    isUser: true,
    status: 'queued',
    senderUserId: 'u0',
  },
})

/**
 * Spreads the given props last, so a sample can override the defaults: `isConnected={false}` wins
 * over the plain isConnected above it.
 */
function Composer({ text = '', ...props }: Partial<ComponentProps<typeof ChatComposer>> & { text?: string }) {
  // Reads `text` on the first render only; after that the typed value counts, and submitting
  // empties it.
  const [value, setValue] = useState(text)
  return (
    <ChatComposer
      value={value}
      onChange={setValue}
      onSubmit={() => setValue('')}
      isConnected
      orgUsers={orgUsers}
      {...props}
    />
  )
}

/**
 * Gets submit and canSend from the composer, so the replaced button still sends by the composer's
 * own rules.
 */
const startButton = ({ submit, canSend }: { submit: () => void; canSend: boolean }) => (
  <Button variant="primary" disabled={!canSend} onClick={submit}>
    Start agent
  </Button>
)

/**
 * A fixed width that gives way on narrow screens.
 */
const wide = 'w-200 max-w-full'

/**
 * The first sample reports 170,000 of 200,000 tokens, which is 85 percent. The meters further down
 * use a limit of 100, so their token counts are the percentages themselves. The percentage is also
 * the key, so each must differ.
 */
export const Composers = () => (
  <AuthContext value={nobody as AuthContextValue}>
    <Chapter title="Composer">
      <Specimen name="ChatComposer">
        <div className={wide}>
          <Composer
            text={
              'For <<user:u0>>\u00a0and <<group:g>>: <<skill:team/release-notes>>\u00a0about <<file:docs/plan.md>>'
            }
            enableSkillSuggestions
            onModelTypeChange={() => {}}
            onAgentTypeChange={() => {}}
            contextUsage={{ promptTokens: 170_000, contextLimit: 200_000 }}
            onStop={() => {}}
          />
        </div>
      </Specimen>
      <Specimen name="QueuedMessagesPanel">
        <div className={wide}>
          <QueuedMessagesPanel
            turns={[queued(0, 'And then the <<file:README.md>>'), queued(1, 'Thanks!')]}
            isHeldByConflict
            orgUsers={orgUsers}
            currentUserId="u0"
            onEditQueuedMessage={() => {}}
            onDeleteQueuedMessage={() => {}}
          />
        </div>
      </Specimen>
      <Specimen name="While editing">
        <div className={wide}>
          <Composer
            text="An older text"
            edit={{ kind: 'sent', messageId: '1', error: 'The message is too old to be changed.' }}
          />
        </div>
      </Specimen>
      <Specimen name="With slots">
        <div className={wide}>
          <Composer
            headerSlot={<span className="text-sm text-muted-foreground">About the button “Buy”</span>}
            toolbarLeading={<Button size="sm">Storefront</Button>}
            sendSlot={startButton}
          />
        </div>
      </Specimen>
      <Specimen name="Disabled, reconnecting">
        <div className="w-80">
          <Composer isDisabled />
        </div>
        <div className="w-80">
          <Composer isConnected={false} isConnecting />
        </div>
      </Specimen>
      <Specimen name="ContextUsageMeter">
        {[30, 65, 82, 95].map((percent) => (
          <ContextUsageMeter key={percent} usage={{ promptTokens: percent, contextLimit: 100 }} />
        ))}
      </Specimen>
      <Specimen name="TypingIndicator">
        <TypingIndicator userIds={['u0']} orgUsers={orgUsers} />
        <TypingIndicator userIds={['u1', 'u2', 'u3']} orgUsers={orgUsers} />
      </Specimen>
      <Specimen name="ChatWelcomeScreen">
        <ChatWelcomeScreen
          title="Storefront"
          suggestedPrompts={['What changed this week?', 'Which orders are late?']}
          onSuggestedPromptClick={() => {}}
        />
        <ChatWelcomeScreen title="Mina Kovacs" isDm />
      </Specimen>
    </Chapter>
  </AuthContext>
)
