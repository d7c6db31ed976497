import type { DateKey } from '../time'
import { readList, readRecord } from './forms'
import type { ObjectRef } from './records'
import { get, post, put, remove, upload } from '../requests/requests'
import { TRAINING_KEY } from './schedule'

export interface RunningShoe {
  id: number
  name: string
  /** First day of use */
  startedOn: DateKey | null
  /** After how many kilometres the runner wants to replace it */
  retireKm: number | null
  /** New runs are credited to it. */
  defaultShoe: boolean
  /** No longer worn; its kilometres are kept. */
  retired: boolean
  totalKm: number
  runCount: number
  lastRunAt: string | null
  photoObject: ObjectRef | null
}

export interface ShoeInput {
  /** Up to 80 characters */
  name: string
  startedOn: DateKey | null
  /** 50 to 5000, or null */
  retireKm: number | null
  makeDefault: boolean
}

/** The shoe of a run, and the shoes that can be chosen for it */
export interface ActivityShoe {
  /** False for other sports, which have no shoe */
  running: boolean
  shoeId: number | null
  choices: Pick<RunningShoe, 'id' | 'name' | 'totalKm'>[]
}

/** All cache keys about shoes begin with it. Below `TRAINING_KEY`, because a shoe's kilometres depend on its runs */
export const shoesKey = [TRAINING_KEY, 'shoes'] as const

export const runningShoeApi = {
  /** Retired ones too */
  list: () => readList<RunningShoe>(get('/shoes')),
  create: (shoe: ShoeInput) => post<RunningShoe>('/shoes', shoe),
  update: (id: number, shoe: ShoeInput) => put(`/shoes/${id}`, shoe),
  setDefault: (id: number, on: boolean) =>
    put<RunningShoe[] | null>(`/shoes/${id}/default`, undefined, { params: { on } }),
  setRetired: (id: number, retired: boolean) =>
    put<RunningShoe[] | null>(`/shoes/${id}/retired`, undefined, { params: { retired } }),
  remove: (id: number) => remove(`/shoes/${id}`),

  uploadPhoto(id: number, file: File) {
    const form = new FormData()
    form.append('file', file)
    return upload<RunningShoe>(`/shoes/${id}/photo`, form)
  },
  deletePhoto: (id: number) => remove<RunningShoe>(`/shoes/${id}/photo`),

  forActivity: (activityId: number) =>
    readRecord<ActivityShoe>(get(`/shoes/activities/${activityId}`), { choices: [] }),
  setForActivity: (activityId: number, shoeId: number | null) =>
    readRecord<ActivityShoe>(put(`/shoes/activities/${activityId}`, { shoeId }), { choices: [] }),
}
