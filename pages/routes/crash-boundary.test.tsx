// @vitest-environment happy-dom
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { reportCrash } from '@/core/error-reports'
import { CrashBoundary } from './crash-boundary'

// Vitest lifts this above the imports, so the boundary gets the mock too. With reports enabled it
// offers its form, and nothing is really sent.
vi.mock('@/core/error-reports', () => ({
  takesErrorReports: true,
  reportCrash: vi.fn<() => Promise<void>>(),
}))

function Broken(): never {
  throw new Error('broken')
}

it('takes the place of a broken interface and asks what happened', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The first report fails and the second goes through, in the order of the two submits below.
  vi.mocked(reportCrash).mockRejectedValueOnce(new Error('offline')).mockResolvedValueOnce()
  render(
    <CrashBoundary>
      <Broken />
    </CrashBoundary>,
  )
  expect(screen.getByText('Something went wrong')).toBeTruthy()

  const words = screen.getByLabelText<HTMLTextAreaElement>('What were you doing?')
  fireEvent.change(words, { target: { value: 'Opened a flow' } })
  // Fired on the text field, the event bubbles up to the form around it.
  fireEvent.submit(words)
  await screen.findByText('Your report could not be sent. Please try again.')
  // A failed report must not cost the user their words, as the second attempt sends the same ones.
  expect(words.value).toBe('Opened a flow')

  fireEvent.submit(words)
  await screen.findByText(/Thank you/)
  await waitFor(() =>
    expect(reportCrash).toHaveBeenLastCalledWith({ name: '', email: '', message: 'Opened a flow' }),
  )
})
