/*
 * Lets a signed-in user ask the host for entry to a call by its id. JoinCall runs the steps; the
 * way given here supplies the requests, and one button stands in place of a form. The answer can
 * come by web socket or by looking at intervals.
 */
import { jamsApi } from '@/core/endpoints/jams'
import { useWebSocket } from '@/core/realtime/web-socket-provider'
import { Button } from '@/ui/button'
import { JoinCall, type JoinTexts, UNREACHABLE } from './join-call'

/**
 * Web socket frames normally bring the answer sooner, so looking is the fallback for a frame that
 * was missed and can be slow.
 */
const LOOK_MS = 15_000

const title = 'Ask to join'
const TEXTS: JoinTexts = {
  asking: {
    title,
    description: "You're not a member of this conversation. Ask the host to admit you.",
    submit: 'Request to join',
  },
  waiting: { title, description: 'Waiting for the host to let you in…' },
  left: { title, description: 'You left the jam. You can ask to join again.', submit: 'Ask again' },
  error: { ...UNREACHABLE, submit: 'Ask again' },
}

/** For somebody of the workspace who has no part in the conversation of the call. */
export function JamMemberJoin({ jamId }: { jamId: string }) {
  const { subscribeUserEvents } = useWebSocket()
  return (
    <JoinCall
      way={{
        ask: async () => {
          const { id, status } = await jamsApi.requestJoin(jamId)
          return { requestId: id, status }
        },
        look: (requestId) => jamsApi.getJoinRequest(jamId, requestId),
        interval: LOOK_MS,
        // The subscription carries other events and other requests too, hence both checks. What it
        // returns is passed on as the way to stop listening.
        listen: (requestId, hear) =>
          subscribeUserEvents((_text, frame) => {
            if (frame.type === 'jam_join_request' && frame.request_id === requestId) hear(frame.status)
          }),
        // Needs no request id, unlike the guests' way: the call's id is enough for a signed-in
        // user.
        join: () => jamsApi.join(jamId),
        // The media room misses the user by itself.
        leave: () => void jamsApi.leave(jamId).catch(() => {}),
      }}
      texts={TEXTS}
    >
      {(submit, isBusy, ask) => (
        <Button variant="primary" size="lg" className="w-full" busy={isBusy} onClick={ask}>
          {submit}
        </Button>
      )}
    </JoinCall>
  )
}
