/*
 * Lets one try the controls for choosing, each in the states it can take. Those that answer are
 * controlled: the component holds the value, passes it down and stores what the callback reports.
 * Samples of a fixed state get a constant value and an empty callback, so a click on them changes
 * nothing. The state lives in one component, and each value belongs to its own specimen.
 */
import { Layers, Rocket } from 'lucide-react'
import { useState } from 'react'
import { Checkbox, Radio, RadioGroup, Switch } from '@/ui/choice'
import { Field } from '@/ui/field'
import { Select, SelectItem } from '@/ui/select'
import { Tab, TabList, TabPanel, Tabs } from '@/ui/tabs'
import { Chapter, Specimen } from './specimen'

/**
 * Values in the state have to match the `value` of an item, radio or tab below, since the strings
 * are the sole link between them.
 */
export function Choices() {
  // Starts undefined, so the first select has no choice yet and gets a placeholder. The select
  // with the error has its value fixed at undefined but reports to the same setter: choosing Admin
  // there sets the role of the first one.
  const [role, setRole] = useState<string>()
  // Begins with a real item, so this select shows a choice from the start, unlike the one for the
  // role.
  const [project, setProject] = useState('storefront')
  // Drives the first checkbox alone. The others are constants, among them `indeterminate`, a third
  // value beside true and false for a group that is chosen in part.
  const [checked, setChecked] = useState(true)
  // Belongs to the first switch; the two after it stay off and on.
  const [live, setLive] = useState(true)
  // Held by the group and not by the single radios, so at most one of the three values is chosen
  // at a time.
  const [level, setLevel] = useState('mentions')
  // Decides which panel belongs to the chosen tab. The tools tab has no panel, which is no gap as
  // long as it stays disabled.
  const [tab, setTab] = useState('files')
  return (
    <Chapter title="Choices">
      <Specimen name="Select">
        <Field label="Role" className="w-56">
          <Select value={role} onValueChange={setRole} placeholder="Choose a role">
            <SelectItem value="admin" hint="Manages members and apps">
              Admin
            </SelectItem>
            <SelectItem value="member" hint="Works in projects and channels">
              Member
            </SelectItem>
          </Select>
        </Field>
        <Field label="Role" error="Choose a role first." className="w-56">
          <Select value={undefined} onValueChange={setRole} placeholder="Choose a role">
            <SelectItem value="admin">Admin</SelectItem>
          </Select>
        </Field>
        <Select label="Project" variant="ghost" value={project} onValueChange={setProject}>
          <SelectItem value="storefront" icon={<Layers className="text-hue-teal" />}>
            Storefront
          </SelectItem>
          <SelectItem value="launch" icon={<Rocket className="text-hue-orange" />}>
            Launch plan
          </SelectItem>
        </Select>
      </Specimen>
      <Specimen name="Checkbox">
        <div className="flex w-64 flex-col gap-2">
          <Checkbox checked={checked} onCheckedChange={setChecked}>
            Notify the channel
          </Checkbox>
          <Checkbox checked="indeterminate" onCheckedChange={() => {}} hint="Two of five are chosen.">
            All members
          </Checkbox>
          <Checkbox checked={false} onCheckedChange={() => {}}>
            Off
          </Checkbox>
          <Checkbox checked disabled onCheckedChange={() => {}}>
            Disabled
          </Checkbox>
        </div>
      </Specimen>
      <Specimen name="Switch">
        <div className="flex w-80 flex-col gap-3">
          <Switch checked={live} onCheckedChange={setLive} hint="Sounds and banners for direct messages.">
            Desktop notifications
          </Switch>
          <Switch checked={false} onCheckedChange={() => {}}>
            Off
          </Switch>
          <Switch checked disabled onCheckedChange={() => {}}>
            Disabled
          </Switch>
        </div>
      </Specimen>
      <Specimen name="RadioGroup, Radio">
        <RadioGroup label="Notify me about" value={level} onValueChange={setLevel}>
          <Radio value="all">Every message</Radio>
          <Radio value="mentions" hint="And replies to you.">
            Mentions
          </Radio>
          <Radio value="none">Nothing</Radio>
        </RadioGroup>
      </Specimen>
      <Specimen name="Tabs">
        <Tabs value={tab} onValueChange={setTab} className="w-96 gap-3">
          <TabList label="Project">
            <Tab value="threads">Threads</Tab>
            <Tab value="files">Files</Tab>
            <Tab value="canvases">Canvases</Tab>
            <Tab value="tools" disabled>
              Tools
            </Tab>
          </TabList>
          <TabPanel value="threads">Three threads</TabPanel>
          <TabPanel value="files">Twelve files</TabPanel>
          <TabPanel value="canvases">No canvas</TabPanel>
        </Tabs>
      </Specimen>
    </Chapter>
  )
}
