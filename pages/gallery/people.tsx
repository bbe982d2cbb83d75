import { useState } from 'react'
import { UserAvatar, WorkspaceAvatar } from '@/ui/avatar'
import { Checkbox } from '@/ui/choice'
import { AgentAvatarToneContext, AgentMascotAvatar } from '@/ui/mascot'
import { Chapter, Specimen } from './specimen'

const PHOTO = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="80" height="80"><rect width="80" height="80" fill="#e8b27d"/><circle cx="40" cy="32" r="14" fill="#7a4a2b"/><circle cx="40" cy="78" r="28" fill="#2f5d62"/></svg>',
)}`

export function People() {
  const [waiting, setWaiting] = useState(false)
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
      <Specimen name="WorkspaceAvatar">
        {(['sm', 'md', 'lg', 'xl'] as const).map((size) => (
          <WorkspaceAvatar key={size} size={size} name="Northwind Traders" />
        ))}
        <WorkspaceAvatar name="Harbour" imageUrl={PHOTO} />
      </Specimen>
      <Specimen name="AgentMascotAvatar">
        <AgentMascotAvatar waiting={waiting} />
        <AgentMascotAvatar waiting={waiting} className="size-11" />
        {['text-hue-teal', 'text-hue-orange', 'text-hue-violet'].map((tone) => (
          <AgentAvatarToneContext key={tone} value={tone}>
            <AgentMascotAvatar waiting={waiting} className="size-20" />
          </AgentAvatarToneContext>
        ))}
        <Checkbox checked={waiting} onCheckedChange={setWaiting}>
          Waits for an approval
        </Checkbox>
      </Specimen>
    </Chapter>
  )
}
