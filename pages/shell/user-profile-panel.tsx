import { useProfilePopover } from '@/chat/cards/profile-popover'
import { QuietPanel } from '@/workspace/quiet-panel'

/** A member of the workspace. */
export const UserProfilePanel = () => <QuietPanel name="Profile" onClose={useProfilePopover().close} />
