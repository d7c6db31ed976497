import { compressImageForUpload, isImageFile } from '@/lib/image-compression'

const LARGEST_STICKER = 5 * 2 ** 20

const isGif = ({ type, name }: File) =>
  type === 'image/gif' || (['', 'application/octet-stream'].includes(type) && /\.gif$/i.test(name))

/** The picture to upload, or what is wrong with it. A GIF isn't compressed, because it would no longer move. */
export async function stickerFile(file: File): Promise<File | string> {
  if (!isImageFile(file)) return `「${file.name}」格式不支持`
  if (isGif(file)) return file.size > LARGEST_STICKER ? `「${file.name}」超过 5MB` : file
  return (await compressImageForUpload(file, LARGEST_STICKER)) ?? `「${file.name}」超过 5MB 或无法处理`
}
