/** A file in the form in which every browser can store it in IndexedDB: Safari's private windows refuse a `File`. */
export interface FileBytes {
  name: string
  type: string
  lastModified: number
  bytes: ArrayBuffer
}

export async function bytesOf(file: File): Promise<FileBytes> {
  const { name, type, lastModified } = file
  return { name, type, lastModified, bytes: await file.arrayBuffer() }
}

export const fileOf = (stored: File | FileBytes): File =>
  stored instanceof File ? stored : new File([stored.bytes], stored.name, stored)
