/** What is here of a conversation: messages in their order, without a gap. */
export interface LoadedMessages<M extends Message = Message> {
  messages: readonly M[]
  /** The service has older ones. */
  hasOlder: boolean
  /** Absent where it reaches to the last word */
  hasNewer?: boolean
  /** Of its end, by their ids: messages as they are now, also such as stand further up, or come as they were */
  changed?: ReadonlyMap<M['id'], M>
}

export interface Message {
  id?: string | number
}

const idsOf = (messages: readonly Message[]) => new Set(messages.map(({ id }) => id))

/** One after the other; what stands in both is taken from the later one. */
export function joinLoaded<M extends Message>(
  older: LoadedMessages<M>,
  newer: LoadedMessages<M>,
): LoadedMessages<M> {
  const known = idsOf(newer.messages)
  return {
    messages: [...older.messages.filter(({ id }) => !known.has(id)), ...newer.messages],
    hasOlder: older.hasOlder,
    hasNewer: newer.hasNewer,
  }
}

/** The end was read again: what had been read before it stays, unless so much was said that a gap would be between. */
export function withOlder<M extends Message, T extends LoadedMessages<M>>(held: T | undefined, end: T): T {
  const [first] = end.messages
  const place = end.hasOlder && first ? (held?.messages.findIndex(({ id }) => id === first.id) ?? -1) : -1
  if (place <= 0) return end
  return { ...end, ...joinLoaded({ ...held!, messages: held!.messages.slice(0, place) }, end) }
}

/** What came since, by a poll or at the end of a stream: it takes the place of what is known, or stands last. */
export function withNews<M extends Message>(messages: readonly M[], news: readonly M[]): readonly M[] {
  const changed = new Map(news.map((message) => [message.id, message]))
  const known = idsOf(messages)
  return [
    ...messages.map((message) => changed.get(message.id) ?? message),
    ...news.filter(({ id }) => !known.has(id)),
  ]
}

/** With what was said or changed since. What stands further up than anything here would have a gap behind it. */
export function withUpdates<M extends { id: number }, T extends LoadedMessages<M>>(
  held: T,
  heard: readonly M[],
  merge: (known: readonly M[], near: readonly M[]) => readonly M[],
): T {
  if (!heard.length) return held
  const firstId = held.messages[0]?.id ?? 0
  return {
    ...held,
    messages: merge(
      held.messages,
      heard.filter(({ id }) => id >= firstId),
    ),
    changed: new Map([...(held.changed ?? []), ...heard.map((message) => [message.id, message] as const)]),
  }
}

/** What isn't at the service yet stands last, each under the id that it will have there. */
export const withUnsent = <M extends Message>(messages: readonly M[], unsent: readonly M[]): readonly M[] => {
  const known = idsOf(messages)
  const missing = unsent.filter(({ id }) => !known.has(id))
  return missing.length ? [...messages, ...missing] : messages
}
