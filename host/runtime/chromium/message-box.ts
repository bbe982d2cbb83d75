/*
 * Keeps a message box's first answer, button 0 included, and passes every press on.
 */
import type { MessageBoxOptions } from '../runtime'

export class RecordedMessageBox {
  answer: number | null = null

  constructor(
    readonly options: MessageBoxOptions,
    private readonly onAnswer: (button: number) => void,
  ) {}

  press(button: number): void {
    this.answer ??= button
    this.onAnswer(button)
  }
}
