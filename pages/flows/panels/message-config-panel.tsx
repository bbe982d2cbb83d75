/*
 * Draws the settings of a step that sends a message: where it goes, its text, and the name and
 * icon it is sent under. The stored destination picks a row of a table, and that row's component
 * asks for the ids the destination needs. Ids and texts are read from the node's config and
 * written back as patches to the flow store. Local state holds just two things: whether a target
 * is picked from a list or written as text, and which project somebody chose while looking for a
 * thread.
 */
import { type ReactNode, useState } from 'react'
import { useDMs, useProjects, useTopics } from '@/core/data/shared-lists'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { threadsApi } from '@/core/endpoints/threads'
import { textValue } from '@/core/json-record'
import { queryKeys } from '@/core/query/query-keys'
import type { AgentThread, DmConversation, Project, Topic } from '@/core/records'
import { WebhookAvatarField } from '@/integrations/webhooks/webhook-avatar-field'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { Select, SelectItems } from '@/ui/select'
import { writeText } from '../inputs/json-text'
import { destinationLabel } from '../steps/kinds/message'
import { isTemplate } from '../variables/template-text'
import {
  PanelNote,
  type StepPanelProps,
  TemplateField,
  type TemplateFieldProps,
  useStepConfig,
} from './panel-parts'
import { type ComboboxItem, SearchableCombobox, type SearchableComboboxProps } from './searchable-combobox'

/**
 * The order here is the order of the options. The components are function declarations further
 * down, which are hoisted, so the table can name them before they appear.
 */
const MESSAGE_DESTINATIONS = [
  { value: 'dm', help: 'Post into an existing DM thread.', Target: DmTarget },
  { value: 'topic', help: 'Post into a Discuss channel.', Target: ChannelTarget },
  {
    value: 'agent_session',
    help: 'Post into an agent thread. Wakes the agent for agent threads.',
    Target: ThreadTarget,
  },
  {
    value: 'new_agent_session',
    help: 'Create a project-linked agent thread, send the message, and wake the agent. Does not wait for a reply.',
    Target: NewThreadTarget,
  },
]

/**
 * Stands in for a destination that is missing or empty. It is shown, but not stored until somebody
 * chooses a destination.
 */
const USUAL_DESTINATION = 'new_agent_session'

export function MessageConfigPanel({ node }: StepPanelProps) {
  const [config, change] = useStepConfig(node)
  // An unknown value is kept rather than replaced: the lookup below then finds nothing, the select
  // has no value and no target is drawn.
  const stored = writeText(config.destination) || USUAL_DESTINATION
  const destination = MESSAGE_DESTINATIONS.find(({ value }) => value === stored)
  // Needed for the hint alone, so that there is a help text even where the stored value matches no
  // row.
  const usual = MESSAGE_DESTINATIONS.find(({ value }) => value === USUAL_DESTINATION)
  return (
    <>
      <PanelNote>
        Fire-and-forget delivery. For a structured agent reply in the flow, use <strong>Run Agent</strong>{' '}
        instead.
      </PanelNote>
      <Field label="Destination" hint={(destination ?? usual)?.help}>
        <Select
          value={destination?.value}
          placeholder="Choose destination"
          onValueChange={(next) => change({ destination: next })}
        >
          <SelectItems of={MESSAGE_DESTINATIONS.map(({ value }) => [value, destinationLabel(value)])} />
        </Select>
      </Field>
      {destination && <destination.Target key={destination.value} node={node} />}
      <TemplateField
        node={node}
        name="message"
        label="Message"
        placeholder="Hello from the flow: {{ steps.n1.output.summary }}"
        rows={4}
      />
      <Field label="Sender name">
        <Input
          value={writeText(config.sender_name)}
          maxLength={80}
          placeholder="Flow"
          onChange={({ target }) => change({ sender_name: target.value })}
        />
      </Field>
      <WebhookAvatarField
        id={`msg-sender-icon-${node.id}`}
        iconEmoji={writeText(config.icon_emoji)}
        iconUrl={writeText(config.icon_url)}
        onChange={(avatar) => change({ ...avatar })}
        help="Pick an emoji or paste an image link. Shown next to the message."
      />
    </>
  )
}

interface TargetProps extends StepPanelProps {
  /** Where a template stands in place of what is picked: only the run itself can resolve it. */
  templates: TemplateFieldProps[]
  /** Whether what was picked may be written instead. */
  canBeWritten?: boolean
  /** What it is picked from. */
  children: ReactNode
}

/**
 * Shows either the list or one text field for each template. Switching leaves the stored value
 * alone, so an id picked from the list can be edited as text.
 */
function Target({ node, templates, canBeWritten = true, children }: TargetProps) {
  // Read on mount only, so the field doesn't turn into a list while a template is being typed or
  // deleted. One template among several settings is enough to start with the text fields, even
  // where canBeWritten is false; the button then leads back to the list.
  const [isWritten, setWritten] = useState(templates.some(({ name }) => isTemplate(node.config[name])))
  return (
    <>
      {isWritten ? templates.map((one) => <TemplateField key={one.name} node={node} {...one} />) : children}
      {(isWritten || canBeWritten) && (
        <Button
          variant="ghost"
          size="sm"
          onClick={() => setWritten(!isWritten)}
          className="-mt-2.5 self-start"
        >
          {isWritten ? 'Pick from list' : 'Use template / custom id'}
        </Button>
      )}
    </>
  )
}

/**
 * A title of its own comes first, with the members as description: "Launch" over "Ann, Bo".
 * Without a title the members become the label and the description is left out, so nothing is
 * shown twice.
 */
function dmItem({ id, title, display_name }: DmConversation): ComboboxItem {
  const [own, members] = [textValue(title), textValue(display_name)]
  return { id, label: own ?? members ?? 'DM', description: own && members }
}

const topicItem = ({ id, title, description }: Topic): ComboboxItem => ({
  id,
  label: title || 'Untitled channel',
  description: description || undefined,
})

const projectItem = ({ id, name, is_personal, description }: Project): ComboboxItem => ({
  id,
  label: name,
  description: is_personal ? 'Personal' : description || undefined,
})

/**
 * Eight characters are enough to tell sessions apart by eye: "a1b2c3d4e5f6" becomes "session
 * a1b2c3d4…". A thread without a session shows its agent type.
 */
const threadItem = ({ id, title, session_id, agent_type }: AgentThread): ComboboxItem => ({
  id,
  label: title || 'Agent thread',
  description: session_id ? `session ${session_id.slice(0, 8)}…` : agent_type,
})

/**
 * Value and onChange are left out because PlaceTarget derives both from the setting.
 */
interface PlaceTargetProps extends StepPanelProps, Omit<SearchableComboboxProps, 'value' | 'onChange'> {
  /** The setting that holds its id. */
  setting: string
  /**
   * When omitted it reaches Target as undefined, where the default of true applies.
   */
  canBeWritten?: boolean
}

/** One of the places of the workspace. */
function PlaceTarget({ node, setting, canBeWritten, ...list }: PlaceTargetProps) {
  const [config, change] = useStepConfig(node)
  // For the setting "dm_id" with the label "DM" this gives "DM id (template)" and "{{
  // trigger.input.dm_id }}". List and text field share the one setting.
  const template = {
    name: setting,
    label: `${list.label} id (template)`,
    placeholder: `{{ trigger.input.${setting} }}`,
  }
  return (
    <Target node={node} templates={[template]} canBeWritten={canBeWritten}>
      <SearchableCombobox
        {...list}
        value={writeText(config[setting])}
        onChange={(id) => change({ [setting]: id })}
      />
    </Target>
  )
}

function DmTarget({ node }: StepPanelProps) {
  const { dms, ...query } = useDMs()
  return (
    <PlaceTarget node={node} setting="dm_id" label="DM" name="DMs" items={dms.map(dmItem)} query={query} />
  )
}

function ChannelTarget({ node }: StepPanelProps) {
  const { topics, ...query } = useTopics()
  return (
    <PlaceTarget
      node={node}
      setting="topic_id"
      label="Channel"
      name="channels"
      items={topics.map(topicItem)}
      query={query}
      canBeWritten={false}
    />
  )
}

const useProjectList = () => {
  const { projects, ...query } = useProjects()
  // A project without a status counts as active; one with any other status, such as "archived", is
  // not offered.
  const active = projects.filter(({ status }) => (status ?? 'active') === 'active')
  return { label: 'Project', name: 'projects', items: active.map(projectItem), query }
}

/**
 * A thread can be named by either of two ids, so this uses Target directly instead of PlaceTarget,
 * which handles one setting.
 */
function ThreadTarget({ node }: StepPanelProps) {
  return (
    <Target
      node={node}
      templates={[
        {
          name: 'thread_id',
          label: 'Thread id (template)',
          placeholder: '{{ trigger.input.thread_id }}',
        },
        { name: 'session_id', label: 'Or session id (template)', placeholder: 'Chat session UUID' },
      ]}
    >
      <ThreadPicker node={node} />
    </Target>
  )
}

/** Threads are found by their project; that of a stored one has to be asked for. */
function ThreadPicker({ node }: StepPanelProps) {
  const [config, change] = useStepConfig(node)
  const threadId = writeText(config.thread_id)
  // Writes both settings in one patch, so that a session id entered earlier doesn't remain beside
  // the picked thread.
  const pick = (thread_id: string) => change({ thread_id, session_id: '' })
  // Empty as long as nobody has picked anything here; the project of the stored thread counts
  // until then.
  const [chosenId, setChosenId] = useState('')
  const projects = useProjectList()
  // Asks for the stored thread just to learn its project. A blank id or a template can't be looked
  // up, and once a project is chosen the answer is no longer needed.
  const stored = useWorkspaceQuery({
    queryKey: (workspace) => queryKeys.projects.thread(workspace, threadId),
    queryFn: () => threadsApi.get(threadId),
    enabled: Boolean(threadId.trim()) && !isTemplate(threadId) && !chosenId,
  })
  const projectId = chosenId || (stored.data?.project_id ?? '')
  // Waits for a project: with an empty id there is no list to ask for, and the thread box below is
  // disabled.
  const threads = useWorkspaceQuery({
    queryKey: (workspace) => queryKeys.projects.threads(workspace, projectId),
    queryFn: () => threadsApi.listByProject(projectId),
    enabled: projectId !== '',
  })
  return (
    <>
      <SearchableCombobox
        {...projects}
        value={projectId}
        onChange={(id) => {
          setChosenId(id)
          // The stored thread belongs to the project chosen before, so it has to be picked anew.
          pick('')
        }}
        hint="Choose the project that owns the agent thread."
      />
      <SearchableCombobox
        label="Agent thread"
        items={(threads.data ?? []).map(threadItem)}
        value={threadId}
        onChange={(id) => {
          // It stays shown until, and also where, the thread itself can't be read.
          setChosenId(projectId)
          pick(id)
        }}
        query={threads}
        name="agent threads"
        disabled={!projectId}
        placeholder={projectId ? undefined : 'Select a project first'}
        emptyText="No agent threads in this project"
      />
    </>
  )
}

function NewThreadTarget({ node }: StepPanelProps) {
  const [config, change] = useStepConfig(node)
  return (
    <>
      <PlaceTarget node={node} setting="project_id" {...useProjectList()} />
      <Field label="Thread title (optional)">
        <Input
          value={writeText(config.title)}
          placeholder="New agent"
          onChange={({ target }) => change({ title: target.value })}
        />
      </Field>
    </>
  )
}
