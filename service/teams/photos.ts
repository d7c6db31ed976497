/*
 * Holds the photos of the teams in one album for the world, with a single counter for their ids.
 * The sample photos are drawn as SVG when the album is first made, and their bytes go to the file
 * store, so a photo itself only refers to its file. Photos added later bring such a reference with
 * them.
 */
import type { ObjectRef } from '../../src/lib/api/records.ts'
import type { TeamPhoto } from '../../src/lib/api/team.ts'
import writtenTeams from '../data/teams.json'
import { storeBytes } from '../files.ts'
import { seededRandom } from '../random.ts'
import { worldPart, type World } from '../world.ts'

/** The photos of teams */

interface Photo extends TeamPhoto {
  teamId: number
  photoObject: ObjectRef
}

const WIDTH = 480
const HEIGHT = 360
const SKIES = [
  ['#f3d9b8', '#c9d6d3'],
  ['#cfdde0', '#eef0e6'],
  ['#2d3a44', '#6b6a72'],
]

/** Draws a sample photo: runners in front of a river and a bridge. */
function draw(seed: number): string {
  // The numbers come from one seeded sequence, so adding, removing or reordering calls changes the
  // sample pictures.
  const random = seededRandom(seed)
  const [above, below] = random.pick(SKIES)
  // With a height of 360, the waterline lies between 198 and 244.8. The deck, cables and towers
  // are placed relative to it.
  const water = HEIGHT * random.between(0.55, 0.68)
  const towers = [random.between(70, 170), random.between(290, 410)]
  const cables = towers
    .map((x) => `<path d="M${x - 110} ${water - 12}L${x} ${water - 120}L${x + 110} ${water - 12}"/>`)
    .join('')
  const runners = Array.from({ length: random.whole(3, 8) }, (_, place) => {
    // The runners stand 46 apart from 70 on. Even an eighth one is at 70 + 7 × 46 = 392, inside
    // the width of 480.
    const [x, size] = [70 + place * 46, random.between(0.85, 1.15)]
    return `<g transform="translate(${x} ${HEIGHT - 34}) scale(${size})"><circle cy="-44" r="7"/><path d="M0-36V-16L-10 4M0-16L12-2M-12-24L0-32L11-22"/></g>`
  }).join('')
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${WIDTH} ${HEIGHT}"><defs><linearGradient id="s" x2="0" y2="1"><stop stop-color="${above}"/><stop offset="1" stop-color="${below}"/></linearGradient></defs><path fill="url(#s)" d="M0 0H${WIDTH}V${HEIGHT}H0z"/><path fill="#5d7f84" opacity=".55" d="M0 ${water}H${WIDTH}V${HEIGHT}H0z"/><g fill="none" stroke="#39423f" stroke-width="3"><path d="M0 ${water - 12}H${WIDTH}"/>${cables}${towers.map((x) => `<path stroke-width="7" d="M${x} ${water - 124}V${water}"/>`).join('')}</g><path fill="#d8cfbf" d="M0 ${HEIGHT - 40}H${WIDTH}V${HEIGHT}H0z"/><g fill="#1f2523" stroke="#1f2523" stroke-width="6" stroke-linecap="round" stroke-linejoin="round"><g fill="none">${runners}</g></g></svg>`
}

const albums = worldPart('team-photos', (world) => {
  let nextId = 1
  const photos = writtenTeams.teams.flatMap(({ id: teamId, photos: written = [] }) =>
    written.map(({ caption }): Photo => {
      // The id is also the seed of the drawing, so photos differ from each other.
      const id = nextId++
      const bytes = new TextEncoder().encode(draw(id)).buffer
      return {
        id,
        teamId,
        description: caption,
        photoObject: storeBytes(world, 'team-photo', bytes, 'image/svg+xml'),
      }
    }),
  )
  return { photos, nextId }
})

export const photosOf = (world: World, teamId: number): Photo[] =>
  albums(world).photos.filter((photo) => photo.teamId === teamId)

export const photoWithId = (world: World, id: number): Photo | undefined =>
  albums(world).photos.find((photo) => photo.id === id)

export function addPhoto(world: World, photo: Omit<Photo, 'id'>): Photo {
  const album = albums(world)
  const added = { ...photo, id: album.nextId++ }
  album.photos.push(added)
  return added
}

export function removePhoto(world: World, photo: Photo) {
  // The photo must be the very object from the album, as photosOf and photoWithId return it. For a
  // copy, indexOf gives -1, and splice would take out the last photo of the album instead.
  const { photos } = albums(world)
  photos.splice(photos.indexOf(photo), 1)
}
