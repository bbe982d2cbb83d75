/** The window that holds a call: it joins as soon as it opens, and says afterwards how the call has ended. */
import type { JamAnchorType } from '@host/bridge'
import { DisconnectReason } from 'livekit-client'
import { Phone, PhoneOff } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { useParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { pagePlace } from '@/core/accounts/auth-state'
import { isUser } from '@/core/accounts/user-key'
import { sendFrom } from '@/core/api/request-place'
import { useTimeout } from '@/core/clock'
import { isMacDesktopApp } from '@/core/desktop/bridge'
import { jamsApi } from '@/core/endpoints/jams'
import { useDocumentTitle } from '@/core/page-meta'
import { useLatest } from '@/core/use-latest'
import { useWindowEvent } from '@/core/use-window-event'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Spinner } from '@/ui/spinner'
import { registerJamPopupWindow, unregisterJamPopupWindow } from './call-windows'
import { type ClosedCall, readClosedCall, writeClosedCall } from './closed-call'
import { DeclinedNotices } from './declined-notices'
import { JamPageShell } from './jam-page-shell'
import { JamRoom } from './room/jam-room'
import { unnamedAnchor, useAnchorName } from './use-anchor-name'
import { useCloseWithAccount } from './use-close-with-account'
import { useJam } from './use-jam'

/** The room service ends these stays itself, so there is nothing left to leave. */
const ENDED_BY_ROOM = new Set<DisconnectReason | undefined>([
  DisconnectReason.ROOM_DELETED,
  DisconnectReason.ROOM_CLOSED,
  DisconnectReason.DUPLICATE_IDENTITY,
])

/** How long a window may take to close. */
const CLOSING_MS = 1000

const LEFT: ClosedCall = {
  kind: 'left',
  title: 'You left the jam',
  description: 'You can close this tab.',
}
const ENDED_BY_OTHERS: ClosedCall = {
  kind: 'ended',
  title: 'Jam ended',
  description: 'This jam has already ended.',
}
const ENDED_BY_USER: ClosedCall = {
  kind: 'ended',
  title: 'Jam ended',
  description: 'You ended the jam for everyone.',
}

export function JamPopupPage({ anchorType }: { anchorType: JamAnchorType }) {
  const { dmId, topicId } = useParams()
  const id = anchorType === 'dm' ? dmId : topicId
  if (!id) return <Notice>Invalid jam link.</Notice>
  return <CallWindow key={`${anchorType}:${id}`} kind={anchorType} id={id} />
}

interface CallWindowProps {
  kind: JamAnchorType
  id: string
}

function CallWindow({ kind, id }: CallWindowProps) {
  const { dbUser, activeWorkspaceId } = useAuth()
  const jam = useJam(kind, { companyId: activeWorkspaceId, id, popup: false })
  const { activeJam, joinSession, isStarting, error } = jam
  const [closed, setClosed] = useState(readClosedCall)
  const [step, setStep] = useState<'checking' | 'already in' | 'joined' | 'lost'>(
    closed ? 'joined' : 'checking',
  )
  /** Whether the user's stay has ended in a way that the service knows of. */
  const isOver = useRef(false)
  const hasTakenPart = useRef(false)

  useCloseWithAccount(() => window.close())
  const name = useAnchorName(kind, id)
  useDocumentTitle(name === undefined ? 'Jam' : `Jam · ${name || unnamedAnchor[kind]}`)
  useEffect(() => {
    registerJamPopupWindow(kind, id)
    return () => unregisterJamPopupWindow(kind, id)
  }, [kind, id])

  const showClosed = (end: ClosedCall | null) => {
    writeClosedCall(end)
    setClosed(end)
  }
  const join = () => {
    setStep('joined')
    void jam.startOrJoin(false)
  }
  /** The session that was lost belongs to a call that may have ended meanwhile. */
  const reconnect = () => {
    hasTakenPart.current = false
    jam.setJoinSession(null)
    join()
  }
  const startAgain = () => {
    showClosed(null)
    setSentAway(null)
    isOver.current = false
    join()
  }
  const leave = async () => {
    isOver.current = true
    showClosed(LEFT)
    await jam.leave()
    // Who has joined again meanwhile stays.
    if (isOver.current) window.close()
  }
  const endForAll = async () => {
    isOver.current = true
    if (await jam.endForAll()) {
      showClosed(ENDED_BY_USER)
      window.close()
    } else isOver.current = false
  }
  const noteDisconnect = (reason?: DisconnectReason) => {
    if (isOver.current) return
    if (ENDED_BY_ROOM.has(reason)) {
      isOver.current = true
      window.close()
      setSentAway(reason === DisconnectReason.DUPLICATE_IDENTITY ? LEFT : ENDED_BY_OTHERS)
    } else setStep('lost')
  }

  /** Shows only where a browser doesn't let the page close its window. */
  const [sentAway, setSentAway] = useState<ClosedCall | null>(null)
  useTimeout(() => showClosed(sentAway), CLOSING_MS, sentAway)

  const hasBegun = useRef(closed !== null)
  const begin = useLatest(async () => {
    const running = await jam.refreshActive()
    if (running?.participants?.some(({ user_id }) => isUser(dbUser, user_id))) setStep('already in')
    else join()
  })
  useEffect(() => {
    if (hasBegun.current) return
    hasBegun.current = true
    void begin()()
  }, [begin])

  useEffect(() => {
    const hasEnded = hasTakenPart.current && !joinSession && !isOver.current
    hasTakenPart.current = joinSession !== null
    if (!hasEnded) return
    isOver.current = true
    writeClosedCall(ENDED_BY_OTHERS)
    setClosed(ENDED_BY_OTHERS)
    // Who was cut off learns here what has become of the call.
    if (step !== 'lost') window.close()
  }, [joinSession, step])

  useLeaveOnPageHide(isOver, joinSession?.jam.id ?? (isStarting ? activeJam?.id : undefined))

  if (closed)
    return (
      <JamPageShell tone="neutral" icon={<PhoneOff />} title={closed.title} description={closed.description}>
        <Button variant="primary" size="lg" className="w-full" icon={<Phone />} onClick={startAgain}>
          {closed.kind === 'left' ? 'Rejoin' : 'Start a new jam'}
        </Button>
      </JamPageShell>
    )
  if (step === 'checking') return <Notice isBusy />
  if (step === 'already in')
    return (
      <Notice actions={{ 'Switch here': join, Cancel: () => window.close() }}>
        You're already in this meeting.
      </Notice>
    )
  if (!joinSession) {
    if (error && !isStarting) return <Notice actions={{ 'Try again': join }}>{error}</Notice>
    return <Notice isBusy>{isStarting && 'Joining jam…'}</Notice>
  }
  if (step === 'lost')
    return (
      <Notice actions={{ Reconnect: reconnect, Leave: () => void leave() }}>
        Lost connection to the jam. Your mic may have failed to connect to LiveKit.
      </Notice>
    )
  return (
    <div className="relative flex h-dvh min-h-0 flex-1 flex-col">
      <JamRoom
        variant="popup"
        join={joinSession}
        participants={(activeJam ?? joinSession.jam).participants}
        topicTitle={name || unnamedAnchor[kind]}
        isHost={isUser(dbUser, joinSession.jam.started_by)}
        error={error ?? undefined}
        onLeave={() => void leave()}
        onEndCall={() => void endForAll()}
        onDisconnected={noteDisconnect}
      />
      <DeclinedNotices jamId={joinSession.jam.id} />
    </div>
  )
}

/** A window that is closed in the middle of a call says so, unless the service knows already that the user has left. */
function useLeaveOnPageHide(isOver: { current: boolean }, jamId: string | undefined): void {
  useWindowEvent('pagehide', () => {
    if (!jamId || isOver.current) return
    // No page is left to hear of a failure, and the media room misses the user by itself.
    sendFrom(pagePlace(), () => jamsApi.leave(jamId)).catch(() => {})
  })
}

interface NoticeProps {
  isBusy?: boolean
  /** What the user can do, by its name. */
  actions?: Record<string, () => void>
  children?: ReactNode
}

/** One sentence in an empty call window. */
const Notice = ({ isBusy, actions = {}, children }: NoticeProps) => (
  <div
    className={cn(
      'flex h-dvh flex-1 flex-col items-center justify-center gap-3 bg-background px-8 text-center text-balance text-muted-foreground',
      isMacDesktopApp() && 'pt-10',
    )}
  >
    {isBusy && <Spinner label={children ? undefined : 'Loading'} className="size-6" />}
    {children && <output>{children}</output>}
    <div className="flex gap-2 empty:hidden">
      {Object.entries(actions).map(([label, run]) => (
        <Button key={label} variant="ghost" className="text-primary" onClick={run}>
          {label}
        </Button>
      ))}
    </div>
  </div>
)
