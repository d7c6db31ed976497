/*
 * Joins the contents of four data files into one library without changing the objects it is given.
 * Added exercises go behind the library's own, and their aliases go into the search words. Chinese
 * names and traits are then looked up by id for both groups. A count that doesn't fit the list
 * makes the whole merge fail, so callers never get a partial library.
 */
import type {
  ExerciseLibrary,
  ExerciseLibraryEntry,
  ExerciseTraits,
  TraitLabels,
} from '@/training/strength/library'

export interface LibraryFiles {
  library: Omit<ExerciseLibrary, 'trait_labels'>
  /** Our own exercises. Their `aliases` are only used for the search. */
  additions: { exercises: (ExerciseLibraryEntry & { aliases: string[] })[] }
  traits: { labels: TraitLabels; exercises: Record<string, ExerciseTraits> }
  /** Chinese names by id */
  names: Record<string, string>
}

/** Chinese names as coaches say them, by id; only used while the exercise has this English name */
const PREFERRED_NAMES: Record<string, [name: string, nameZh: string]> = {
  '0652': ['pull-up', '引体向上'],
  '0662': ['push-up', '俯卧撑'],
  '1373': ['bodyweight standing calf raise', '站姿自重提踵'],
  '0043': ['barbell full squat', '杠铃深蹲'],
  '0032': ['barbell deadlift', '杠铃硬拉'],
  '0085': ['barbell romanian deadlift', '罗马尼亚硬拉'],
  '1460': ['walking lunge', '行走弓步'],
  '3470': ['forward lunge (male)', '前弓步'],
  '3013': ['low glute bridge on floor', '自重臀桥'],
  '3561': ['glute bridge march', '臀桥踏步'],
  '3645': ['single leg bridge with outstretched leg', '单腿臀桥'],
  '0464': ['front plank with twist', '平板支撑转体'],
  '1759': ['single leg squat (pistol) male', '单腿蹲'],
  '0276': ['dead bug', '死虫式'],
  '0705': ['side bridge v. 2', '侧平板支撑'],
}

export function mergeLibraryFiles({ library, additions, traits, names }: LibraryFiles): ExerciseLibrary {
  const present = new Set(library.exercises.map(({ id }) => id))
  // The library's own exercise wins over an added one with the same id. The steps below use this
  // list, so the aliases of a dropped exercise are dropped too.
  const added = additions.exercises.filter(({ id }) => !present.has(id))
  // Traits from the traits file replace those that an exercise brings along, which stay only if
  // its id isn't listed there.
  const joined = {
    ...library,
    count: library.count + added.length,
    search_aliases_zh: {
      ...library.search_aliases_zh,
      name: withFurtherNames(library.search_aliases_zh.name, added),
    },
    trait_labels: traits.labels,
    exercises: [...library.exercises, ...added.map(({ aliases: _, ...exercise }) => exercise)].map(
      (exercise) => ({
        ...exercise,
        name_zh: chineseName(exercise, names[exercise.id]),
        traits: traits.exercises[exercise.id] ?? exercise.traits,
      }),
    ),
  }
  // List and count have both grown by `added.length`, so a difference can only come from the
  // library file.
  if (joined.exercises.length !== joined.count) throw new Error('动作库文件不完整')
  return joined
}

function withFurtherNames(
  words: Record<string, string[]>,
  added: LibraryFiles['additions']['exercises'],
): Record<string, string[]> {
  // This copy is shallow and still shares its arrays with the library file. So a word gets a new
  // array below instead of a `push`.
  const all = { ...words }
  for (const { name, aliases } of added) {
    for (const alias of aliases) {
      // The index keeps these words as they are but lower-cases the query, so “Pogo跳” could not be
      // found unless it was stored as “pogo跳”.
      const word = alias.trim().toLowerCase()
      if (word) all[word] = [...(all[word] ?? []), name]
    }
  }
  return all
}

/**
 * The first name that isn't blank wins: the preferred one, the listed one, then the exercise's
 * own. An id without a preferred name gives `undefined` here, which equals no English name.
 */
function chineseName({ id, name, name_zh }: ExerciseLibraryEntry, listed = '') {
  const [preferredFor, preferred] = PREFERRED_NAMES[id] ?? []
  return (preferredFor === name && preferred) || listed.trim() || name_zh
}
