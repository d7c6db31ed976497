import type { Concept } from '../../src/visuals/kinds.ts'
import type { Glance, Run } from '../figures/glance.ts'

/**
 * The pictures of the scripted coach, one file each in `kinds`. `draw` returns null if the runner's records don't
 * suffice; the coach then answers without a picture.
 */

export interface SignaturePicture {
  kind: string
  /** Returns the visual's `data`; `headline` is its message. */
  draw: (glance: Glance) => ({ headline: string } & Record<string, unknown>) | null
  /** The run that the picture shows, so that the coach reads that one */
  run?: (glance: Glance) => Run | undefined
}

export interface ConceptPicture {
  concept: string
  draw: (glance: Glance) => Omit<Concept, 'id'> | null
}

/** Charts of metrics, and images that the coach draws with code, each with all its texts */
export interface ChartPicture {
  chart: string
  draw: (glance: Glance) => object | null
  /** The coach answers before the picture is finished. */
  isSlow?: true
}

type Picture = SignaturePicture | ConceptPicture | ChartPicture

const files = import.meta.glob<{ default: Picture }>('./kinds/*.ts', { eager: true })
const nameOf = (picture: Picture) => {
  if ('kind' in picture) return picture.kind
  return 'concept' in picture ? picture.concept : picture.chart
}
const pictures = new Map(Object.values(files).map(({ default: picture }) => [nameOf(picture), picture]))

export const pictureNames = [...pictures.keys()]

export interface DrawnPicture {
  /** The tool's name, by which the client knows that something was drawn */
  tool: string
  isSlow: boolean
  result: object
  run?: Run
}

/** The picture as the coach's tools return it; null if he can't draw it */
export function drawPicture(name: string, glance: Glance): DrawnPicture | null {
  const picture = pictures.get(name)
  const drawn = picture?.draw(glance)
  if (!picture || !drawn) return null
  const kind = 'training_visualization'
  const chartKey = `training-chart-${name}`
  if ('kind' in picture) {
    const visual = { kind: name, chartKey, data: drawn }
    const run = picture.run?.(glance)
    return { tool: 'buildTrainingChartSpec', isSlow: false, result: { kind, visual }, run }
  }
  if ('concept' in picture) {
    const concept = { id: name, chartKey, ...drawn }
    return { tool: 'showConceptChart', isSlow: false, result: { kind, concept } }
  }
  return { tool: 'spawnChartBuilder', isSlow: picture.isSlow === true, result: { kind, ...drawn } }
}
