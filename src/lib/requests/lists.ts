/**
 * A service may leave out any list that is empty, also within records. Which ones a record can't do without is written
 * as it would come with nothing in them: `{ groups: [{ userIds: [] }] }`. The compiler reads that off the record's type
 * and lets no answer pass that isn't read so, by `filled` and `listed` of `lib/api/forms.ts`. A list whose absence says
 * something stays away, and only what it holds is read: `{ 'thoughts?': [{ comments: [] }] }`.
 */

/** How deep it looks, since workouts hold workouts. */
type Within = [never, 0, 1, 2, 3, 4, 5]

/** A pair or a triple is one value. */
type IsList<T> = [T] extends [readonly unknown[]] ? (number extends T['length'] ? true : false) : false
type Held<T> = T extends readonly (infer Entry)[] ? Entry : T

/** The fields that are lists, or hold some */
type Fields<T, Depth extends number> = {
  [Name in keyof T]-?: string extends Name
    ? never
    : true extends IsList<T[Name]> | NeedsLists<Held<NonNullable<T[Name]>>, Within[Depth]>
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

export type Lists<T, Depth extends number = 5> = T extends null | undefined
  ? never
  : T extends readonly (infer Entry)[]
    ? true extends NeedsLists<Entry, Depth>
      ? readonly [Lists<Entry, Within[Depth]>]
      : readonly []
    : T extends object
      ? { readonly [Name in Fields<T, Depth> as Key<T, Name>]: Lists<T[Name], Within[Depth]> }
      : {}

/** What may be taken as it comes, such as a list that says itself that it may be null */
export type Listless<T> =
  {} extends Lists<T>
    ? unknown
    : [null, Lists<T>] extends [T, readonly []]
      ? unknown
      : { 'read it with `filled` or `listed`': Lists<T> }
