import { MailCheck, Mic, MicOff, MonitorUp, PhoneMissed, PhoneOff } from 'lucide-react'
import { AuthNote, FormError, OrDivider } from '@/auth/auth-layout'
import { PasswordChecklist } from '@/auth/new-password-field'
import { ControlButton } from '@/jam/room/control-button'
import { Chapter, Specimen } from './specimen'

/** What stands on the pages before the workspace, and in the windows of calls. */
export const WaysIn = () => (
  <Chapter title="Sign-in and calls">
    <Specimen name="AuthNote, FormError, OrDivider, PasswordChecklist">
      <div className="flex w-88 flex-col gap-4">
        <AuthNote icon={<MailCheck />} title="Check your email">
          We sent a 6-digit code to kim@acme.example
        </AuthNote>
        <FormError>This link has expired. Ask for a new one.</FormError>
        <OrDivider />
        <PasswordChecklist password="Orvel" />
      </div>
    </Specimen>
    <Specimen name="ControlButton">
      <ControlButton icon={<Mic />} label="Mic" />
      <ControlButton icon={<Mic />} label="Mic" tone="speaking" />
      <ControlButton icon={<MicOff />} label="Muted" tone="off" />
      <ControlButton icon={<MonitorUp />} label="Stop" tone="active" />
      <ControlButton icon={<PhoneOff />} label="Leave" tone="danger" />
      <ControlButton icon={<PhoneMissed />} label="End call" tone="end" />
    </Specimen>
  </Chapter>
)
