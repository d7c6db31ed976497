import { expect, test } from 'vitest'
import { pickerErrorText, toPickedFile } from '.'

test.each([
  ['pickFiles canceled.', ''],
  ['The user aborted a request', ''],
  ['User denied PERMISSION to photos', '无文件访问权限，请授权后重试'],
  ['failed-to-read-picked-file:404', '文件读取失败，请重选'],
  ['Activity not found', '无法打开图片选择器，请重试'],
])('the file picker’s failure "%s" is reported as "%s"', (failure, text) => {
  for (const error of [new Error(failure), failure]) {
    expect(pickerErrorText(error, '无法打开图片选择器，请重试')).toBe(text)
  }
})

test('a picked file keeps its name, its date and its content', async () => {
  const picked = { name: '晨跑.fit', mimeType: 'application/octet-stream', modifiedAt: 1_700_000_000_000 }
  const file = await toPickedFile({ ...picked, data: 'data:application/octet-stream;base64,AP+A' })
  expect([file.name, file.lastModified]).toEqual([picked.name, picked.modifiedAt])
  expect([...new Uint8Array(await file.arrayBuffer())]).toEqual([0, 255, 128])
  await expect(toPickedFile(picked)).rejects.toThrow('picked-file-missing-data')
})
