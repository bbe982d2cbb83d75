import type { Preventable, Remove } from './runtime'

type Listeners<Events> = { [Name in keyof Events]: (...args: never[]) => void }

/** Typed events. Each registration stands for itself, also when a listener is registered twice. */
export class Emitter<Events extends Listeners<Events>> {
  readonly #listeners = new Map<keyof Events, Set<{ listener: Events[keyof Events] }>>()

  on<Name extends keyof Events>(name: Name, listener: Events[Name]): Remove {
    const registrations = this.#listeners.get(name) ?? new Set()
    const registration = { listener }
    this.#listeners.set(name, registrations.add(registration))
    return () => void registrations.delete(registration)
  }

  emit<Name extends keyof Events>(name: Name, ...args: Parameters<Events[Name]>): void {
    // A copy: a listener may add others.
    const registrations = Array.from(this.#listeners.get(name) ?? [])
    for (const { listener } of registrations) listener(...(args as never[]))
  }
}

export class PreventableEvent implements Preventable {
  prevented = false

  preventDefault(): void {
    this.prevented = true
  }
}
