/*
 * Takes a model through a full round trip: packaged on the backend, downloaded by the browser, and
 * imported again through a file input in the page. In between, an import of a much larger file is
 * cancelled on its way. The count of models before and after tells whether an import left
 * something behind. The imports use the global that the earlier API calls have put into the page,
 * so the page must not be reloaded between them.
 */
import { existsSync, statSync, truncateSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { callApi } from './api-client.fixture'
import { createApplication, eventually, untilReady } from './application.fixture'

test('a packaged model is saved as a file, comes in again, and a cancelled import leaves nothing', async () => {
  await using application = await createApplication()
  const page = await application.start().window()
  await untilReady(page)

  const model = 'model_blocks_act'
  await callApi(page, 'startModelArchiveBuild', model)
  await application.backend('POST', '/simulator/clock', { advance_ms: 60_000 })
  expect(await callApi(page, 'getModelArchiveBuildProgress', model)).toMatchObject({ status: 'ready' })
  const { download_url } = (await callApi(page, 'exportModel', model)) as { download_url: string }
  // Set here, since the shell and Playwright each name a folder of their own at the start.
  const browser = await page.context().browser()!.newBrowserCDPSession()
  await browser.send('Browser.setDownloadBehavior', { behavior: 'allow', downloadPath: application.folder })
  const { filename, size } = (await callApi(page, 'downloadUrl', download_url)) as { filename: string; size: number }
  const archive = join(application.folder, filename)
  // The name can exist before all bytes are written, so the size has to match too.
  await eventually('the saved file', () => existsSync(archive) && statSync(archive).size === size)

  await page.evaluate(() => {
    const chooser = document.createElement('input')
    chooser.type = 'file'
    chooser.id = 'archive'
    document.body.append(chooser)
  })
  const session = await page.context().newCDPSession(page)
  /** Imports the file, and cancels as soon as more than this part of it has been sent. */
  async function importFile(file: string, cancelBeyond: number) {
    // Playwright's own way carries no more than 50 MB.
    const { result } = await session.send('Runtime.evaluate', { expression: 'document.querySelector("#archive")' })
    // The browser reads the path itself, so the file's content does not pass through the test's
    // connection.
    await session.send('DOM.setFileInputFiles', { files: [file], objectId: result.objectId })
    // The page's promise resolves on failure as well, so a cancelled import comes back as a result
    // that can be compared. The signal and the callback are made inside the page because neither
    // can be sent there as JSON.
    return page.evaluate(`new Promise((resolve) => {
      const cancel = new AbortController()
      const sent = []
      const onProgress = (part) => {
        sent.push(part)
        if (part > ${cancelBeyond}) cancel.abort()
      }
      const [file] = document.querySelector('#archive').files
      pageApi.api.importModelArchive(file, { name: 'Came back', onProgress, signal: cancel.signal }).then(
        (model) => resolve({ name: model.display_name, sent: sent.at(-1) }),
        (error) => resolve({ cancelled: pageApi.isAbortError(error), sent: sent.at(-1) }),
      )
    })`) as Promise<{ sent: number }>
  }

  const huge = join(application.folder, 'huge.zip')
  writeFileSync(huge, '')
  // Gives the empty file a length of 524,288,000 bytes without writing them, which leaves time to
  // cancel during the upload.
  truncateSync(huge, 500 * 1024 * 1024)
  // With 0 the first progress above nothing cancels; a last value below 1 then shows that the
  // upload had not finished.
  const cancelled = await importFile(huge, 0)
  expect(cancelled).toMatchObject({ cancelled: true })
  expect(cancelled.sent).toBeLessThan(1)
  expect(await callApi(page, 'getModels')).toHaveLength(1)

  // With 1 nothing cancels, since the progress ends at 1 and would have to exceed it.
  expect(await importFile(archive, 1)).toEqual({ name: 'Came back', sent: 1 })
  expect(await callApi(page, 'getModels')).toHaveLength(2)
})
