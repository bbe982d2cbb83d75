/*
 * Sets out the buttons and text inputs in their variants, sizes and states, to be compared side by
 * side. Most samples are fixed or keep their own text through defaultValue, which React reads once
 * and then leaves to the input. Three are controlled instead: the number, the search and the
 * editor take their value from the state here and report each change back. Nothing is saved, so
 * leaving the page resets them all.
 */
import { ArrowUp, Ellipsis, PanelRight, Plus, Settings } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/ui/button'
import { TextEditor } from '@/ui/editor/text-editor'
import { Field } from '@/ui/field'
import { IconButton, IconLink } from '@/ui/icon-button'
import { Input, TextArea } from '@/ui/input'
import { NumberInput } from '@/ui/number-input'
import { PasswordInput } from '@/ui/password-input'
import { SearchInput } from '@/ui/search-input'
import { Chapter, Specimen } from './specimen'

/**
 * The three states are independent, and a change to one renders the whole page again. The inputs
 * with a defaultValue keep what was typed through that, because React doesn't apply the default a
 * second time.
 */
export function Controls() {
  // The handler stores `typed || 30`, so a typed 45 is kept, while 0 or NaN falls back to 30. The
  // state therefore never becomes zero, but a negative number would pass, since it counts as true.
  const [seconds, setSeconds] = useState(30)
  // Starts as an empty string and not undefined, so the search field is controlled from the first
  // render on.
  const [search, setSearch] = useState('')
  // Begins with a heading and a numbered item, which gives the markdown editor something to mark
  // up. The editor stands in a box of fixed height that hides what overflows, so a longer text
  // doesn't stretch the page.
  const [text, setText] = useState('# Product texts\n\n1. Read the data sheet first.\n')
  return (
    <Chapter title="Controls">
      <Specimen name="Button">
        <Button variant="primary">Approve</Button>
        <Button>Always allow</Button>
        <Button variant="quiet">Deny</Button>
        <Button variant="ghost">Later</Button>
        <Button variant="soft">Restart to update</Button>
        <Button variant="danger">Delete</Button>
      </Specimen>
      <Specimen name="Button, sizes">
        <Button size="sm" icon={<Plus />}>
          Small
        </Button>
        <Button icon={<Plus />}>Medium</Button>
        <Button size="lg" icon={<Plus />}>
          Large
        </Button>
      </Specimen>
      <Specimen name="Button, states">
        <Button variant="primary" busy>
          Saving
        </Button>
        <Button busy>Saving</Button>
        <Button variant="primary" disabled>
          Disabled
        </Button>
        <Button disabled>Disabled</Button>
      </Specimen>
      <Specimen name="IconButton, IconLink">
        <IconButton label="Add" size="sm">
          <Plus />
        </IconButton>
        <IconButton label="More">
          <Ellipsis />
        </IconButton>
        <IconButton label="Side panel" pressed>
          <PanelRight />
        </IconButton>
        <IconButton label="Send" size="lg">
          <ArrowUp />
        </IconButton>
        <IconButton label="Disabled" disabled>
          <Ellipsis />
        </IconButton>
        <IconLink label="Settings" to="/settings">
          <Settings />
        </IconLink>
      </Specimen>
      <Specimen name="Field, Input, SearchInput">
        <Field label="Workspace name" hint="People see it in the rail." className="w-64">
          <Input defaultValue="Northwind" />
        </Field>
        <Field label="Email" error="Enter an email address, such as mina@northwind.example." className="w-64">
          <Input defaultValue="mina@" />
        </Field>
        <SearchInput label="Search members" value={search} onValueChange={setSearch} className="w-64" />
        <Field label="Disabled" className="w-64">
          <Input disabled defaultValue="Set by your owner" />
        </Field>
      </Specimen>
      <Specimen name="NumberInput">
        <Field label="Timeout (seconds)" className="w-64">
          <NumberInput value={seconds} onValueChange={(typed) => setSeconds(typed || 30)} />
        </Field>
      </Specimen>
      <Specimen name="PasswordInput">
        <Field label="Password" className="w-64">
          <PasswordInput autoComplete="off" defaultValue="correct horse" />
        </Field>
      </Specimen>
      <Specimen name="TextArea">
        <Field label="Description" className="w-96">
          <TextArea placeholder="What is this channel for?" />
        </Field>
      </Specimen>
      <Specimen name="TextEditor">
        <div className="h-32 w-150 max-w-full overflow-hidden rounded-lg border">
          <TextEditor label="Instructions" language="markdown" value={text} onChange={setText} />
        </div>
      </Specimen>
    </Chapter>
  )
}
