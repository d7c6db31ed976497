import type {
  TaskIntensityValue,
  TaskTargetValue,
  TaskTrainingTarget,
  TrainTaskNode,
} from '@/lib/api/records'
import { freeTarget, noIntensity } from './values'

/** A workout during editing: the stored tree with all its fields, and an id for each node */

/** One of a step's targets, all of which have to be met */
export interface TrainingTargetEntry extends TaskTrainingTarget {
  type: string
  targetValue?: TaskTargetValue | null
  intensityValue?: TaskIntensityValue | null
}

export interface TaskStep extends TrainTaskNode {
  id: string
  kind: 'SINGLE'
  children?: undefined
  trainingTargets: TrainingTargetEntry[]
}

export interface TaskGroup extends TrainTaskNode {
  id: string
  kind: 'GROUP'
  children: EditorNode[]
  repeatance: number
  /** Only holds several top-level nodes together; it isn't shown as a row. */
  structuralRoot?: boolean
}

export type EditorNode = TaskStep | TaskGroup

export const isGroup = (node: EditorNode | null | undefined): node is TaskGroup => node?.kind === 'GROUP'

export const newNodeId = () =>
  `task_${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}${Date.now().toString(36)}`

export const newGroup = (children: EditorNode[] = []): TaskGroup => ({
  id: newNodeId(),
  kind: 'GROUP',
  name: null,
  description: null,
  repeatance: 1,
  children,
})

export const newStep = (): TaskStep => ({
  id: newNodeId(),
  kind: 'SINGLE',
  name: null,
  description: null,
  ...freeTarget(),
  ...noIntensity(),
  trainingTargets: [],
})
