/** A file as every database on a device takes it: Safari's private windows refuse the file itself. */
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

export const fileOf = (kept: File | FileBytes): File =>
  kept instanceof File ? kept : new File([kept.bytes], kept.name, kept)
