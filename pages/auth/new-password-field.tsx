/*
 * Checks a password while it is being chosen and shows which requirements it still misses. One
 * table of rules feeds both the yes-or-no test and the visible checklist, so the two cannot
 * disagree. The field keeps no state: its parent passes the value, and each render tests it again.
 * The checklist appears once something is typed.
 */
import { Lock } from 'lucide-react'
import type { ComponentProps } from 'react'
import { cn } from '@/ui/cn'
import { Field } from '@/ui/field'
import { PasswordInput } from '@/ui/password-input'
import { withFault } from './use-submission'

/**
 * The `s` flag lets the dot match line breaks too, so 8 characters of any kind pass. A symbol is
 * whatever is no ASCII letter or digit, so a space or "é" counts as one. None of the rules has the
 * `g` flag, which would make repeated `test` calls remember a position.
 */
const PASSWORD_CHECKS = [
  { key: 'length', label: '8+ characters', rule: /^.{8}/s },
  { key: 'upper', label: 'Uppercase letter', rule: /[A-Z]/ },
  { key: 'lower', label: 'Lowercase letter', rule: /[a-z]/ },
  { key: 'digit', label: 'Number', rule: /[0-9]/ },
  { key: 'symbol', label: 'Symbol (!@#$…)', rule: /[^A-Za-z0-9]/ },
]

/**
 * "Passw0rd" fails on the symbol alone; "Passw0rd!" passes all five.
 */
export const isStrongPassword = (password: string): boolean =>
  PASSWORD_CHECKS.every(({ rule }) => rule.test(password))

interface NewPasswordFieldProps extends Omit<ComponentProps<typeof PasswordInput>, 'value'> {
  label: string
  error: string | false | undefined
  value: string
}

/** A password that is being chosen, with what it still lacks. */
export function NewPasswordField({ label, error, ...input }: NewPasswordFieldProps) {
  return (
    <div>
      <Field label={label} error={error}>
        <PasswordInput
          {...input}
          ref={withFault(!isStrongPassword(input.value) && 'Password does not meet all requirements')}
          icon={<Lock />}
          autoComplete="new-password"
          required
        />
      </Field>
      {input.value && <PasswordChecklist password={input.value} />}
    </div>
  )
}

/** Opens softly below the field: what stands under it must not jump while the user types. */
export const PasswordChecklist = ({ password }: { password: string }) => (
  <div className="grid grid-rows-[1fr] transition-[grid-template-rows] duration-150 motion-reduce:transition-none starting:grid-rows-[0fr]">
    <ul className="grid grid-cols-2 gap-x-3 overflow-hidden text-sm text-muted-foreground">
      {PASSWORD_CHECKS.map(({ key, label, rule }) => {
        const isMet = rule.test(password)
        return (
          <li key={key} className={cn('first:mt-2 nth-2:mt-2', isMet && 'text-success')}>
            <span className="inline-block w-3.5">{isMet ? '✓' : '○'}</span> {label}
          </li>
        )
      })}
    </ul>
  </div>
)
