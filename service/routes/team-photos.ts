/*
 * Serves a team's photo list to its members and handles the uploads, edits and removals behind it.
 * A request that adds or changes a photo is a form whose `metadata` part holds JSON, with the
 * picture beside it as a file. The helpers report failure as a refusal code in plain text, so
 * callers test for a string before going on. A photo record only points to its stored file, so
 * replacing or removing a picture touches both.
 */
import { isRecord, trimmedText } from '../../src/lib/checks.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { deleteFile, storeFile, uploadedPicture } from '../files.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { membersOnly, ownTeam } from '../teams/team-access.ts'
import { addPhoto, photosOf, photoWithId, removePhoto } from '../teams/photos.ts'
import { managesTeam, teamsOf } from '../teams/teams.ts'

const LONGEST_TEXT = 140

/** A team's photos. Only its managers can add, change and remove them. */
const routes: Routes = (api) => {
  api.get('/team/:teamId{[0-9]+}/photos', membersOnly, (c) =>
    ok(c, { content: photosOf(c.get('world'), ownTeam(c)!.id) }),
  )

  // Compares ids strictly, so a team id sent as the text "501" matches no team and is refused like
  // a missing one.
  const isManager = (c: ServiceContext, teamId: unknown) =>
    teamsOf(c.get('world'), userIdOf(c)).some((team) => team.id === teamId && managesTeam(team, userIdOf(c)))
  async function metadataOf(c: ServiceContext): Promise<Record<string, unknown>> {
    const { metadata } = await c.req.parseBody()
    // The part may arrive as a Blob or as plain text. If it is missing, 'null' is parsed and the
    // caller gets an empty record, which it can still destructure.
    const parsed: unknown = JSON.parse(
      metadata instanceof Blob ? await metadata.text() : (metadata ?? 'null'),
    )
    return isRecord(parsed) ? parsed : {}
  }
  const stored = async (c: ServiceContext) => {
    const picture = await uploadedPicture(c)
    return typeof picture === 'string' ? picture : storeFile(c.get('world'), 'team-photo', picture)
  }

  api.post('/team/photo', async (c) => {
    const { teamId, description } = await metadataOf(c)
    if (!isManager(c, teamId)) return refuse(c, 'team-admin-required')
    const text = trimmedText(description)
    // The length is checked before anything is stored, so a refused text leaves no file behind:
    // 140 characters pass, 141 give 'invalid-request' without an upload.
    const photoObject = text.length <= LONGEST_TEXT ? await stored(c) : 'invalid-request'
    if (typeof photoObject === 'string') return refuse(c, photoObject)
    return ok(c, addPhoto(c.get('world'), { teamId: Number(teamId), description: text, photoObject }))
  })

  /** Without a description in the request, the photo keeps its own; an empty one clears it. */
  api.put('/team/photo', async (c) => {
    const { photoId, description } = await metadataOf(c)
    const photo = photoWithId(c.get('world'), Number(photoId))
    // A photo that doesn't exist and one of a team the caller doesn't manage get the same answer,
    // so the reply doesn't tell them apart.
    if (!photo || !isManager(c, photo.teamId)) return refuse(c, 'photo-not-found')
    if (trimmedText(description).length > LONGEST_TEXT) return refuse(c, 'invalid-request')
    if ((await c.req.parseBody()).file) {
      const photoObject = await stored(c)
      if (typeof photoObject === 'string') return refuse(c, photoObject)
      // The old file goes only after the new one has been stored. A refused upload therefore
      // leaves the photo with its former picture.
      deleteFile(c.get('world'), photo.photoObject)
      photo.photoObject = photoObject
    }
    if (typeof description === 'string') photo.description = description.trim()
    return ok(c, photo)
  })

  api.delete('/team/photo/:id{[0-9]+}', (c) => {
    const photo = photoWithId(c.get('world'), Number(c.req.param('id')))
    if (!photo || !isManager(c, photo.teamId)) return refuse(c, 'photo-not-found')
    deleteFile(c.get('world'), photo.photoObject)
    removePhoto(c.get('world'), photo)
    return ok(c)
  })
}

export default routes
