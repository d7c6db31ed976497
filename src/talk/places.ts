import type { ChatLocation } from '@/lib/api/talk'

/** Links to a place on an external map; empty without a place or a configured map */

const MAP_SITE: string = (import.meta.env.VITE_MAP_SITE_URL ?? '').replace(/\/+$/, '')

const linkTo = (page: string, query: Record<string, string>) =>
  MAP_SITE && `${MAP_SITE}/${page}?${new URLSearchParams({ ...query, src: 'strivon' })}`

export const locationMapLink = (location: ChatLocation | null | undefined): string =>
  location
    ? linkTo('marker', {
        position: `${location.longitude},${location.latitude}`,
        name: location.name?.trim() || '位置',
        coordinate: 'wgs84',
        callnative: '1',
      })
    : ''

export function placeSearchLink(place: string | null | undefined): string {
  const keyword = place?.trim()
  return keyword ? linkTo('search', { keyword }) : ''
}
