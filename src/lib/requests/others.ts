import { isRecord } from '../checks'

/**
 * What others change all day, by how its key begins: members, sessions of a team, what was said of a book. An answer of
 * this kind is asked for anew whenever a screen shows it again and whenever the page comes back; the old one stands
 * meanwhile. Everything else changes by the runner's own hand or is news (`lib/news.ts`), and is held until then.
 */
const BEGINNINGS = [
  ['team'],
  ['own-teams'],
  ['found-teams'],
  ['invitation'],
  ['signup-link'],
  ['share-link'],
  ['training', 'team-plans'],
  ['training', 'team'],
  // Decided, or made useless by another change of the calendar, on whichever device
  ['training', 'generated-plan'],
  ['discussion-unread'],
  ['friends'],
  ['people'],
  ['user'],
  ['injuries'],
  ['thoughts'],
  ['segments'],
  ['library', 'uploads'],
  ['library', 'recommended'],
  ['library', 'training-shelf'],
  ['reading', 'asks'],
  ['coach', 'conversations'],
  ['qq-bot'],
] as const

/** A screen is built in several steps, which ask for the same thing once. */
const ONE_SCREEN_MS = 2000

/** A key that ends with a runner is of somebody else's training. */
const tellsOfAnother = (last: unknown) => isRecord(last) && typeof last.userId === 'number'

const isChangedByOthers = (key: readonly unknown[]) =>
  tellsOfAnother(key.at(-1)) ||
  BEGINNINGS.some((beginning) => beginning.every((word, place) => key[place] === word))

/** For how long an answer under this key needs no second look */
export const freshFor = (key: readonly unknown[], otherwise = Infinity) =>
  isChangedByOthers(key) ? ONE_SCREEN_MS : otherwise
