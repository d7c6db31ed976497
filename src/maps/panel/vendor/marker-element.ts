/*
 * Builds the element for a marker from the classes of its kind. Start and end are plain dots, and
 * the other kinds also show their label.
 */
import type { MapMarker } from '../map'
import { resolveThemeColor } from '../scene'

const LOOKS: Record<MapMarker['kind'], string> = {
  start: 'size-4 border-[3px] border-white bg-brand',
  end: 'size-4 border-[3px] border-white bg-destructive',
  km: 'h-[18px] min-w-[18px] border border-foreground/30 bg-background/95 px-1 text-[11px] text-foreground',
  lap: 'size-[18px] border-[1.5px] border-white bg-black/80 text-[10px] text-white',
  label: 'border bg-background/90 px-1.5 py-px text-[10px] whitespace-nowrap text-foreground',
}

/** A marker on an external map */
export function createMapMarkerElement({
  kind,
  label = '',
  color,
}: Pick<MapMarker, 'kind' | 'label' | 'color'>) {
  const element = document.createElement('span')
  // Takes no pointer events, so a marker doesn't keep a press from the line below it.
  element.className = `pointer-events-none flex items-center justify-center rounded-full leading-none font-bold ${LOOKS[kind]}`
  if (kind === 'start' || kind === 'end') return element
  element.textContent = label
  // The colour is resolved when the element is created, so a theme change needs a new element.
  if (kind === 'label' && color) element.style.color = element.style.borderColor = resolveThemeColor(color)
  return element
}
