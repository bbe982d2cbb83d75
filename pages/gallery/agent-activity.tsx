/*
 * Draws the signs of an agent at work, from a single status line to a whole turn, with fixed
 * samples in place of a running agent. The constants at the top are plain data that the page turns
 * into props, so a sample is changed there and not in the markup. Two parts move by hand: one
 * button steps through the plan, another lengthens a thought. Each keeps its own state, so using
 * one leaves the other as it was.
 */
import { useState } from 'react'
import { PlanChecklist } from '@/chat/activity/plan-checklist'
import { PolicyStatusIcon } from '@/chat/activity/policy-status-icon'
import { AgentStreamStatus } from '@/chat/activity/stream-status'
import { ThinkingText } from '@/chat/activity/thinking-text'
import { ToolStepIcon } from '@/chat/activity/tool-icon'
import { toolStepLabel } from '@/chat/engine/steps/tool-labels'
import { MessageTraceRow, ThoughtTraceRow, TurnTimeline } from '@/chat/activity/trace-view'
import { Button } from '@/ui/button'
import { Chapter, Specimen } from './specimen'

/**
 * The line breaks and the empty line belong to the text, so indenting the later lines to match the
 * code would change what the rows receive.
 */
const THOUGHT = `The import fails only for files with a byte order mark.
The reader takes the first three bytes for text, so the first column's name never matches.

I could strip the mark in the reader, or in the upload. The reader is the better place: every caller gains by it, and the upload keeps the file as it came.`

/**
 * Pairs a tool's name with the input of its call. The name is also the React key of the list item,
 * so no name may occur twice. The inputs stay objects here and become JSON text just before
 * toolStepLabel gets them.
 */
const STEPS: [name: string, call: object][] = [
  ['read', { path: 'src/import/reader.ts' }],
  ['bash', { command: 'npm run unit -- import' }],
  ['grep', { pattern: 'byteOrderMark', path: 'src/import' }],
  ['websearch', { query: 'csv byte order mark' }],
  ['navigate', { url: 'https://www.example.com/docs/csv' }],
  ['computer_click', { x: 120, y: 48 }],
  ['git_project', { action: 'prs.checks', number: 42 }],
  ['mcp_github_create_issue', {}],
  ['workspace', { action: 'members' }],
  ['custom_tool', { query: 'unknown to the pages' }],
]

/**
 * The order matters, since an entry's status follows from its place. The button below counts
 * modulo 5, one more than the four entries, so a longer or shorter plan needs another modulus.
 */
const PLAN = [
  'Find out why the import fails',
  'Mend the reader',
  'Add a test with a byte order mark',
  'Tell Kim',
]

/** A thought that grows while one looks on. */
function GrowingThought() {
  // Counts characters: 200 at first, then 240, 280 and so on. Once the number passes the end of
  // the doubled text, slice returns all of it and further clicks change nothing to be seen.
  const [length, setLength] = useState(200)
  return (
    <div className="w-96">
      <ThoughtTraceRow id="growing" animated content={THOUGHT.repeat(2).slice(0, length)} />
      <Button onClick={() => setLength((known) => known + 40)}>Think on</Button>
    </div>
  )
}

export function AgentActivity() {
  // The number of finished steps, which is also the place of the current one. With 2, places 0 and
  // 1 are completed, 2 is in progress and 3 is pending. At 4 the whole plan is completed, and the
  // next click goes back to 0.
  const [done, setDone] = useState(2)
  return (
    <Chapter title="Agent activity">
      <Specimen name="AgentStreamStatus">
        <AgentStreamStatus activityLabel="Listing issues from GitHub" />
        <AgentStreamStatus />
        <AgentStreamStatus
          toolDetails={[
            {
              name: 'run_tool',
              policy: { tool_call_id: '1', status: 'paused', revision: 1, viewer_actions: [] },
            },
          ]}
        />
        <div className="w-32">
          <ThinkingText>A line that is longer than its place</ThinkingText>
        </div>
      </Specimen>
      <Specimen name="PlanChecklist">
        <div className="w-96">
          <PlanChecklist
            plan={PLAN.map((content, place) => ({
              content,
              status: place < done ? 'completed' : place === done ? 'in_progress' : 'pending',
            }))}
          />
        </div>
        <Button onClick={() => setDone((known) => (known + 1) % 5)}>Next step</Button>
      </Specimen>
      <Specimen name="ThoughtTraceRow, MessageTraceRow">
        <div className="w-96">
          <ThoughtTraceRow id="thought" content={THOUGHT} />
          <ThoughtTraceRow id="open" content={THOUGHT} defaultOpen />
          <MessageTraceRow id="message" content={THOUGHT} />
          <MessageTraceRow id="live" content={THOUGHT} animated />
        </div>
        <GrowingThought />
      </Specimen>
      <Specimen name="TurnTimeline">
        <div className="w-96">
          <TurnTimeline
            segments={[{ kind: 'narration', id: '1', text: 'Let me look at the reader first.' }]}
            tailText="The mark is taken for text."
          />
        </div>
      </Specimen>
      <Specimen name="ToolStepIcon, PolicyStatusIcon">
        <ul className="flex flex-col gap-1.5">
          {STEPS.map(([name, call]) => (
            <li key={name} className="flex items-center gap-2">
              <ToolStepIcon name={name} />
              {toolStepLabel(name, JSON.stringify(call))}
            </li>
          ))}
        </ul>
        <PolicyStatusIcon status="running" />
        <PolicyStatusIcon status="completed" />
        <PolicyStatusIcon status="failed" />
      </Specimen>
    </Chapter>
  )
}
