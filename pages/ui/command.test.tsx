// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { Command, CommandInput, CommandItem, CommandList } from './command'

// Both cases render a combobox, and `getByRole` throws when it finds two.
afterEach(cleanup)

test.each([
  [true, 'Ada'],
  [false, 'Cem'],
])('screen readers hear the selected row, and the last one leads on: %s', async (loop, afterLast) => {
  render(
    <Command label="People" loop={loop}>
      <CommandInput />
      <CommandList>
        {['Ada', 'Bo', 'Cem'].map((name) => (
          <CommandItem key={name} value={name} onSelect={() => {}}>
            {name}
          </CommandItem>
        ))}
      </CommandList>
    </Command>,
  )
  const field = screen.getByRole('combobox')
  // Follows the id to the row's text, anew at each call.
  const told = () => document.getElementById(field.getAttribute('aria-activedescendant')!)?.textContent
  field.focus()
  // Only the first selection is waited for; after a key the attribute has to be right at once.
  await expect.poll(told).toBe('Ada')
  // From Cem, the third press leads to Ada with `loop` and stays on Cem without.
  for (const name of ['Bo', 'Cem', afterLast]) {
    fireEvent.keyDown(field, { key: 'ArrowDown' })
    expect(told()).toBe(name)
  }
})
