/**
 * The service may leave out any empty list, also within records. So each request names the lists that its record must
 * have, by an example with empty lists: `{ groups: [{ userIds: [] }] }`. The compiler checks it against the record's
 * type, and refuses requests that don't pass it to `readRecord` or `readList` of `lib/api/forms.ts`. If a missing list
 * means something, it stays missing, and only its entries are completed: `{ 'thoughts?': [{ comments: [] }] }`.
 */

/** Limits the depth, because groups of training steps can contain groups */
type Within = [never, 0, 1, 2, 3, 4, 5]

/** A tuple, such as a pair, is one value, not a list. */
type IsList<T> = [T] extends [readonly unknown[]] ? (number extends T['length'] ? true : false) : false
type EntryOf<T> = T extends readonly (infer Entry)[] ? Entry : T

/** The names of the fields that are lists or contain some */
type Fields<T, Depth extends number> = {
  [Name in keyof T]-?: string extends Name
    ? never
    : true extends IsList<T[Name]> | NeedsLists<EntryOf<NonNullable<T[Name]>>, Within[Depth]>
      ? Name
      : never
}[keyof T] &
  string

type NeedsLists<T, Depth extends number> = [Depth] extends [never]
  ? false
  : T extends readonly unknown[]
    ? false
    : T extends object
      ? [Fields<T, Depth>] extends [never]
        ? false
        : true
      : false

type Key<T, Name extends keyof T & string> =
  IsList<T[Name]> extends IsList<NonNullable<T[Name]>> ? Name : `${Name}?`

export type RequiredLists<T, Depth extends number = 5> = T extends null | undefined
  ? never
  : T extends readonly (infer Entry)[]
    ? true extends NeedsLists<Entry, Depth>
      ? readonly [RequiredLists<Entry, Within[Depth]>]
      : readonly []
    : T extends object
      ? { readonly [Name in Fields<T, Depth> as Key<T, Name>]: RequiredLists<T[Name], Within[Depth]> }
      : {}

/**
 * Accepts a type that needs neither `readRecord` nor `readList`, such as a list of numbers that may be null. For
 * others, the compiler's message names their lists.
 */
export type RequiresNoLists<T> =
  {} extends RequiredLists<T>
    ? unknown
    : [null, RequiredLists<T>] extends [T, readonly []]
      ? unknown
      : { 'read it with `readRecord` or `readList`': RequiredLists<T> }
