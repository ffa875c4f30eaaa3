import type { Frame, Locator, Page } from 'playwright-core'

/** Menus and dialogs stand in a frame of their own. Waits for a control there; `name` is for the reader of a failure. */
async function findControl(page: Page, name: string, locate: (frame: Frame) => Locator): Promise<Locator> {
  for (const giveUp = Date.now() + 60_000; Date.now() < giveUp; await page.waitForTimeout(20)) {
    for (const frame of page.frames().slice(1)) {
      const control = locate(frame)
      if ((await control.count().catch(() => 0)) === 1) return control
    }
  }
  throw new Error(`There is no ${name}`)
}

/** The field for the name in the dialog that asks where to save, once it is there. */
export function saveDialogField(page: Page): Promise<Locator> {
  return findControl(page, 'field for a name', (frame) => frame.locator('input:focus'))
}

export async function choose(page: Page, role: 'menuitem' | 'button', name: string): Promise<void> {
  const named = { name, exact: true }
  const control = await findControl(page, `${role} "${name}"`, (frame) =>
    frame
      .getByRole(role, named)
      .or(frame.getByRole('menuitemcheckbox', named))
      .or(frame.getByRole('menuitemradio', named)),
  )
  // The click may take the frame away before it is reported.
  await control.click({ noWaitAfter: true }).catch(() => {})
}

/** Chooses in the application's menu, which is opened as a person does it: only then has all that was typed before arrived. */
export async function chooseInMenu(page: Page, ...labels: readonly string[]): Promise<void> {
  await page.click('.application-menu')
  for (const label of labels) await choose(page, 'menuitem', label)
}

/** Runs a command from the palette, which has to be open before the name is typed: that may take long on a busy machine. */
export async function runCommand(page: Page, ...entries: readonly string[]): Promise<void> {
  await page.keyboard.press('Control+Shift+p')
  await page.locator('.command-palette input:focus').waitFor()
  for (const entry of entries) {
    await page.keyboard.type(entry)
    await page.keyboard.press('Enter')
  }
}
