/*
 * Checks that leaving an account closes the panel and forgets the upload, through the handler
 * registered for account changes.
 */
import { expect, test } from 'vitest'
import { libraryPanelState, openLibraryPanel, setLibraryUploadId } from './library-panel'
import { leaveAccount } from '@/lib/session'

test('the next runner does not find the last one’s book open', () => {
  openLibraryPanel('uploads')
  setLibraryUploadId(7)
  leaveAccount()
  expect(libraryPanelState).toMatchObject({ open: false, uploadId: null })
})
