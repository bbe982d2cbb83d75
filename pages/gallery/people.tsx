import { useState } from 'react'
import { playRead } from '@/core/query/testing'
import type { OrgUser } from '@/core/records'
import { useSharedChoice } from '@/core/use-shared-edit'
import { AccessField } from '@/ui/access-field'
import { userAccessOption } from '@/ui/access-options'
import { UserAvatar, WorkspaceAvatar } from '@/ui/avatar'
import { Checkbox } from '@/ui/choice'
import { AgentAvatarToneContext, AgentMascotAvatar, AgentMascotTile } from '@/ui/mascot'
import { PeoplePicker } from '@/ui/people-picker'
import { Chapter, Specimen } from './specimen'

/**
 * The picture is part of the address, so it needs no request. It has to be encoded: a bare `#`
 * from one of the colours would start the fragment and cut the SVG short.
 */
const PHOTO = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="80" height="80"><rect width="80" height="80" fill="#e8b27d"/><circle cx="40" cy="32" r="14" fill="#7a4a2b"/><circle cx="40" cy="78" r="28" fill="#2f5d62"/></svg>',
)}`

const MEMBERS = ['Mina Kovacs', 'Jonas Oduya', 'Teo Engel'].map((name, n) => ({
  id: `member-${n}`,
  name,
  email: `${name.split(' ')[0]!.toLowerCase()}@northwind.example`,
  groups: [],
})) as unknown as OrgUser[]

/**
 * Stands outside the component to stay the same array on every render. The id is that of the first
 * member above.
 */
const FIRST = ['member-0']

function Pickers() {
  // `chosen` holds ids. Each render builds the options anew from it, so a toggle shows up at once
  // in the access field; the picker below it doesn't use this choice.
  const { chosen, toggle } = useSharedChoice(FIRST)
  return (
    <Specimen name="AccessField, PeoplePicker">
      <div className="w-88">
        <AccessField
          query={playRead()}
          label="Access"
          people={MEMBERS.map((user) =>
            userAccessOption(user, chosen.includes(user.id), () => toggle(user.id)),
          )}
          placeholder="Add people or groups"
          emptyTitle="No one matches that"
        />
      </div>
      <div className="w-88 rounded-lg border">
        <PeoplePicker users={MEMBERS} query={playRead()} verb="Message" busy={false} onSubmit={() => {}} />
      </div>
    </Specimen>
  )
}

export function People() {
  // Shared by all five mascot avatars, so one checkbox changes them together. The tile doesn't
  // take it.
  const [waiting, setWaiting] = useState(false)
  // `as const` keeps the sizes and shapes as literal types, as a plain `string` would not fit a
  // prop that allows only certain words.
  return (
    <Chapter title="People and agents">
      <Specimen name="UserAvatar">
        {(['xs', 'sm', 'md', 'xl'] as const).map((size) => (
          <UserAvatar key={size} size={size} label="Mina Kovač" userId="u-mina" />
        ))}
        {(['circle', 'rounded', 'square'] as const).map((shape) => (
          <UserAvatar key={shape} shape={shape} label="Jonas Okafor" userId="u-jonas" online />
        ))}
        <UserAvatar label="Teo" imageUrl={PHOTO} shape="rounded" online />
        <UserAvatar label="Broken image" imageUrl="data:image/png;base64,AA" shape="rounded" />
        <div data-message-id="sample" className="flex items-center gap-2">
          <UserAvatar label="Orvel" isBot shape="rounded" />
          <span className="text-muted-foreground">Point at this message</span>
        </div>
      </Specimen>
      <Pickers />
      <Specimen name="WorkspaceAvatar">
        {(['sm', 'md', 'lg', 'xl'] as const).map((size) => (
          <WorkspaceAvatar companyId="northwind" key={size} size={size} name="Northwind Traders" />
        ))}
        <WorkspaceAvatar companyId="harbour" name="Harbour" imageUrl={PHOTO} />
      </Specimen>
      <Specimen name="AgentMascotAvatar, AgentMascotTile">
        <AgentMascotAvatar waiting={waiting} />
        <AgentMascotAvatar waiting={waiting} className="size-11" />
        {['text-hue-teal', 'text-hue-orange', 'text-hue-violet'].map((tone) => (
          <AgentAvatarToneContext key={tone} value={tone}>
            <AgentMascotAvatar waiting={waiting} className="size-20" />
          </AgentAvatarToneContext>
        ))}
        <AgentMascotTile className="size-20 rounded-xl" />
        <Checkbox checked={waiting} onCheckedChange={setWaiting}>
          Waits for an approval
        </Checkbox>
      </Specimen>
    </Chapter>
  )
}
