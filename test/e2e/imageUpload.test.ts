import { copyFileSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { Application, markedTitle, removeFolder } from './startApplication'

const ADDRESS = 'https://host.invalid/cat.png'

const eventually = (value: () => unknown) => expect.poll(value)

test('an image is saved with its description, during its upload and from a tab in the background', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-upload-'))
  const at = (name: string) => join(folder, name)
  const saved = () => readFileSync(at('cat.md'), 'utf8')
  for (const name of ['old.png', 'new.png'])
    copyFileSync(join(import.meta.dirname, '..', '..', 'static', 'logo-96px.png'), at(name))
  writeFileSync(at('cat.md'), '| Pet |\n| - |\n| ![Tom \\| asleep](old.png) |\n')
  // The upload lasts until the file "done" exists.
  const uploader = `#!/bin/sh\ncd '${folder}'\nwhile [ -e cat.md -a ! -e done ]; do sleep 0.1; done\necho ${ADDRESS}\n`
  writeFileSync(at('upload.sh'), uploader, { mode: 0o755 })
  mkdirSync(at('.user'))
  writeFileSync(at('.user/preferences.json'), JSON.stringify({ imageInsertAction: 'upload' }))
  const settings = { currentUploader: 'cliScript', cliScript: at('upload.sh') }
  writeFileSync(at('.user/dataCenter.json'), JSON.stringify(settings))
  const application = await Application.start(at('.user'), [folder, at('cat.md')])
  onTestFinished(async () => {
    await application.end()
    await removeFolder(folder)
  })
  const page = (await application.pages())[0] ?? expect.fail('There is no window')

  await page.click('.pk-image-container img')
  await page.click('.pk-image-toolbar .edit')
  await page.getByPlaceholder('Image link or local path').fill('new.png')
  await page.keyboard.press('Enter')
  await page.waitForSelector('.pk-image-uploading')
  await page.keyboard.press('Control+s')
  await eventually(saved).toContain('![Tom \\| asleep](new.png)')
  await eventually(() => markedTitle(page)).not.toContain('●')

  await page.keyboard.press('Control+t')
  await eventually(() => page.title()).not.toContain('cat.md')
  writeFileSync(at('done'), '')
  await page.waitForSelector('.editor-tabs .unsaved:has-text("cat.md")', { state: 'attached' })
  await page.getByRole('button', { name: 'Save All' }).click()
  await eventually(saved).toContain(`![Tom \\| asleep](${ADDRESS})`)
})
