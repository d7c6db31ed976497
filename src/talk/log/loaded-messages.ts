/** The loaded part of a conversation: messages in their order, without a gap */
export interface LoadedMessages<M extends Message = Message> {
  messages: readonly M[]
  /** The service has older ones. */
  hasOlder: boolean
  /** The service may have newer ones. */
  hasNewer?: boolean
  /**
   * The latest copies of changed messages, by id. They are kept with the end of the conversation, and also replace
   * older copies in a part further up.
   */
  changed?: ReadonlyMap<M['id'], M>
}

export interface Message {
  id?: string | number
}

const idsOf = (messages: readonly Message[]) => new Set(messages.map(({ id }) => id))

/** Messages that are in both parts are taken from `newer`. */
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

/** Keeps older messages when the end is loaded again, unless so many are new that there would be a gap. */
export function withOlderMessages<M extends Message, T extends LoadedMessages<M>>(
  loaded: T | undefined,
  end: T,
): T {
  const [first] = end.messages
  const index = end.hasOlder && first ? (loaded?.messages.findIndex(({ id }) => id === first.id) ?? -1) : -1
  if (index <= 0) return end
  return { ...end, ...joinLoaded({ ...loaded!, messages: loaded!.messages.slice(0, index) }, end) }
}

/** Replaces known messages by their copies in `news`. The other messages of `news` come last. */
export function withNewMessages<M extends Message>(messages: readonly M[], news: readonly M[]): readonly M[] {
  const changed = new Map(news.map((message) => [message.id, message]))
  const known = idsOf(messages)
  return [
    ...messages.map((message) => changed.get(message.id) ?? message),
    ...news.filter(({ id }) => !known.has(id)),
  ]
}

/**
 * Merges new and changed messages. Those before the first loaded message only go into `changed`, because there would be
 * a gap after them.
 */
export function withUpdatedMessages<M extends { id: number }, T extends LoadedMessages<M>>(
  loaded: T,
  updates: readonly M[],
  merge: (known: readonly M[], near: readonly M[]) => readonly M[],
): T {
  if (!updates.length) return loaded
  const firstId = loaded.messages[0]?.id ?? 0
  return {
    ...loaded,
    messages: merge(
      loaded.messages,
      updates.filter(({ id }) => id >= firstId),
    ),
    changed: new Map([
      ...(loaded.changed ?? []),
      ...updates.map((message) => [message.id, message] as const),
    ]),
  }
}

/** Appends messages that the service may not have yet. It keeps their ids, so none appears twice. */
export const withUnsentMessages = <M extends Message>(
  messages: readonly M[],
  unsent: readonly M[],
): readonly M[] => {
  const known = idsOf(messages)
  const missing = unsent.filter(({ id }) => !known.has(id))
  return missing.length ? [...messages, ...missing] : messages
}
