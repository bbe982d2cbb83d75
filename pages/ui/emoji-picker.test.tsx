// @vitest-environment happy-dom
import { render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { ThemeModeProvider } from '@/core/theme/theme-mode'
import { LazyEmojiPicker } from './emoji-picker'

/**
 * Hoisted, because `vi.mock` is moved above the file's other code and needs its factory by then.
 */
const load = vi.hoisted(() => vi.fn())
vi.mock('emoji-picker-react', load)

it('says that the emoji did not come, and tries again when it is opened anew', async () => {
  load.mockRejectedValueOnce(new TypeError('Failed to fetch dynamically imported module'))
  const { unmount } = render(<LazyEmojiPicker />, { wrapper: ThemeModeProvider })
  await screen.findByRole('alert')
  // A picker that has failed does not try again while it stays mounted; a new one starts another
  // import.
  unmount()
  load.mockResolvedValueOnce({ default: () => <p>Smileys</p>, EmojiStyle: {} })
  render(<LazyEmojiPicker />, { wrapper: ThemeModeProvider })
  expect(await screen.findByText('Smileys')).toBeTruthy()
})
