/** The same choice with one more, or one less */
export function withToggled<Item>(chosen: ReadonlySet<Item>, item: Item): ReadonlySet<Item> {
  const next = new Set(chosen)
  if (!next.delete(item)) next.add(item)
  return next
}
