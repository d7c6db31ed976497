import additionsFile from './data/exercise-additions.json?url'
import libraryFile from './data/exercise-library.json?url'
import namesFile from './data/exercise-names-zh.json?url'
import traitsFile from './data/exercise-traits.json?url'
import { mergeLibraryFiles, type LibraryFiles } from './merge'
import type { ExerciseLibrary, ExerciseLibraryEntry } from '@/training/strength/library'

interface LoadedLibrary {
  library: ExerciseLibrary
  byId: Map<string, ExerciseLibraryEntry>
}

let loading: Promise<LoadedLibrary> | null = null

/** Loads the library only once. After a failure, the next call tries again. */
const load = () =>
  (loading ??= readLibrary().catch((error) => {
    loading = null
    throw error
  }))

async function readLibrary(): Promise<LoadedLibrary> {
  const [library, additions, traits, names] = await Promise.all([
    readFile<LibraryFiles['library']>(libraryFile),
    readFile<LibraryFiles['additions']>(additionsFile),
    readFile<LibraryFiles['traits']>(traitsFile),
    readFile<LibraryFiles['names']>(namesFile),
  ])
  const joined = mergeLibraryFiles({ library, additions, traits, names })
  return { library: joined, byId: new Map(joined.exercises.map((exercise) => [exercise.id, exercise])) }
}

async function readFile<T>(address: string): Promise<T> {
  // The address contains a hash of the content, so a cached file is always current, and can be used without a network.
  const answer = await fetch(address, { cache: 'force-cache' })
  if (!answer.ok) throw new Error(`${address} answered ${answer.status}`)
  return answer.json()
}

export const loadExerciseLibrary = async (): Promise<ExerciseLibrary> => (await load()).library

export const findLibraryExercise = async (id: string): Promise<ExerciseLibraryEntry | null> =>
  (await load()).byId.get(id) ?? null
