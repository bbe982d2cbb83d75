/*
 * Draws its children until one of them throws while rendering, then puts a short notice with a
 * retry button in their place. The state holds the message it was made for, so that a new one can
 * be told from a mere redraw. Both a new message and the button clear the failure and render the
 * children again.
 */
import { Component, type ReactNode } from 'react'
import type { ChatMessage } from '../engine/message/chat-message'

interface MessageBoundaryProps {
  message: ChatMessage
  children: ReactNode
}

interface Drawn {
  message: ChatMessage
  hasFailed: boolean
}

/** Keeps the conversation standing when one of its messages can't be drawn. Each change of it is a new try. */
export class MessageBoundary extends Component<MessageBoundaryProps, Drawn> {
  override state: Drawn = { message: this.props.message, hasFailed: false }

  static getDerivedStateFromError() {
    return { hasFailed: true }
  }

  static getDerivedStateFromProps({ message }: MessageBoundaryProps, drawn: Drawn): Drawn | null {
    // React asks this before the render that follows a failure, too. The same message object gives
    // null there, so that hasFailed survives until the message is replaced.
    return message === drawn.message ? null : { message, hasFailed: false }
  }

  override render() {
    if (!this.state.hasFailed) return this.props.children
    return (
      <p className="text-muted-foreground">
        This message couldn't be shown.{' '}
        <button
          type="button"
          onClick={() => this.setState({ hasFailed: false })}
          className="font-medium text-primary hover:underline"
        >
          Try again
        </button>
      </p>
    )
  }
}
