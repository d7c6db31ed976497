import { randomUUID } from 'node:crypto'
import type { ObjectRef } from '../src/lib/api/records.ts'
import type { ServiceContext } from './responses.ts'
import { worldPart, type World } from './world.ts'

interface StoredFile {
  bytes: ArrayBuffer
  type: string
  caseName: string
  accessKey: string
}

/** Pictures and other files, by object name */
export const files = worldPart('files', () => new Map<string, StoredFile>())

/** Stores an upload; `caseName` says what it is for, such as `avatar`. */
export const storeFile = async (world: World, caseName: string, file: Blob): Promise<ObjectRef> =>
  storeBytes(world, caseName, await file.arrayBuffer(), file.type)

export function storeBytes(world: World, caseName: string, bytes: ArrayBuffer, type: string): ObjectRef {
  const objectName = `${caseName}/${randomUUID()}`
  const accessKey = randomUUID()
  files(world).set(objectName, { bytes, type, caseName, accessKey })
  return { objectName, caseName, accessKey }
}

export function deleteFile(world: World, object: ObjectRef | null) {
  if (object) files(world).delete(object.objectName)
}

const IMAGE_TYPES = ['image/jpeg', 'image/png', 'image/webp', 'image/gif']
const LARGEST_FILE = 30 * 2 ** 20

/** The picture in the field `file` of a multipart body, or an error code */
export async function uploadedPicture(c: ServiceContext): Promise<Blob | string> {
  const { file } = await c.req.parseBody()
  if (!file || typeof file === 'string') return 'invalid-request'
  if (!IMAGE_TYPES.includes(file.type)) return 'unsupported-image-format'
  return file.size > LARGEST_FILE ? 'attachment-too-large' : file
}
