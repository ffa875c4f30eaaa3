import type { Locator, Page } from 'playwright-core'

/** The field for the name in the dialog that asks where to save, once it is there. */
export async function saveDialogField(page: Page): Promise<Locator> {
  for (;;) {
    for (const frame of page.frames().slice(1)) {
      const field = frame.locator('input:focus')
      if ((await field.count().catch(() => 0)) > 0) return field
    }
    await page.waitForTimeout(20)
  }
}

/** Menus and questions stand in a frame of their own. */
export async function choose(page: Page, role: 'menuitem' | 'button', name: string): Promise<void> {
  for (const giveUp = Date.now() + 15_000; Date.now() < giveUp; await page.waitForTimeout(20)) {
    for (const frame of page.frames().slice(1)) {
      const named = { name, exact: true }
      const control = frame
        .getByRole(role, named)
        .or(frame.getByRole('menuitemcheckbox', named))
        .or(frame.getByRole('menuitemradio', named))
      // The click may take the frame away before it is reported.
      if ((await control.count().catch(() => 0)) === 1)
        return control.click({ noWaitAfter: true }).catch(() => {})
    }
  }
  throw new Error(`There is no ${role} "${name}"`)
}
