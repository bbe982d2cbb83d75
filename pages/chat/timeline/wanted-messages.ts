/** A list draws only the messages near its view; whoever looks for another one asks for it here. */

type Listener = (messageId: string) => void

const lists = new Set<Listener>()

export function listenForWantedMessages(draw: Listener): () => void {
  lists.add(draw)
  return () => void lists.delete(draw)
}

/** The element of the message, when one of the lists on the page holds it. */
export function messageElement(messageId: string): Element | null {
  const find = () => document.querySelector(`[data-message-id="${CSS.escape(messageId)}"]`)
  const drawn = find()
  if (drawn) return drawn
  for (const draw of lists) draw(messageId)
  return find()
}
