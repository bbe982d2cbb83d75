// @vitest-environment happy-dom
import { act, cleanup, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { type JamTranscriptSegment, jamsApi } from '@/core/endpoints/jams'
import { company, showPage } from '@/workspace/testing'
import { JamCaptionsProvider, useJamCaptions } from './captions'

afterEach(() => {
  cleanup()
  localStorage.clear()
  vi.restoreAllMocks()
})

/**
 * Puts the whole caption state into one button: its text lists the lines, and a click flips the
 * switch.
 */
function Captions() {
  const { enabled, setEnabled, lines } = useJamCaptions()
  const said = lines.map(({ speaker, text }) => `${speaker}: ${text}`).join(' / ')
  return <button onClick={() => setEnabled(!enabled)}>{`Said ${said}`}</button>
}

/**
 * Has no participant_user_id, so toCaptionLine takes the name as the user id, and the name also
 * decides which segments are joined.
 */
const segment = (id: string, participant_name: string, text: string) =>
  ({ id, participant_name, text, is_final: true }) as JamTranscriptSegment

test('what is said while the transcript loads comes after it, and grows there', async () => {
  // Holds the promise's resolver, so the test can let live segments arrive before the transcript
  // does.
  let answer = (_segments: JamTranscriptSegment[]) => {}
  const transcript = vi.spyOn(jamsApi, 'getTranscript').mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve
    }),
  )
  const captions = (
    <JamCaptionsProvider jamId="j" companyId="W">
      <Captions />
    </JamCaptionsProvider>
  )
  showPage(() => null, { screen: captions })
  const toggle = screen.getByRole('button')
  act(() => toggle.click())
  company('jam_transcript', { jam_id: 'j', ...segment('2', 'Ben', 'Go') })
  company('jam_transcript', { jam_id: 'another', ...segment('3', 'Cem', 'Elsewhere') })
  expect(toggle.textContent).toBe('Said Ben: Go')
  // Segment 2 is now both loaded and live. It has to show once, after Ann's.
  await act(async () => answer([segment('1', 'Ann', 'Hello.'), segment('2', 'Ben', 'Go')]))
  // The same id replaces the text: "Good day." stands instead of "Go", not behind it.
  company('jam_transcript', { jam_id: 'j', ...segment('2', 'Ben', 'Good day.') })
  expect(toggle.textContent).toBe('Said Ann: Hello. / Ben: Good day.')

  act(() => toggle.click())
  expect(toggle.textContent).toBe('Said ')
  transcript.mockResolvedValueOnce([segment('4', 'Ann', 'Later')])
  await act(async () => toggle.click())
  // Ben's live line is gone, because switching off dropped it and the second transcript holds only
  // Ann's segment.
  expect(toggle.textContent).toBe('Said Ann: Later')
})
