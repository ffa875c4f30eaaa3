/*
 * Offers to insert or remove a row or column, in a menu that opens at the place and for the cell
 * that a "kivo-table-bar" event brings. The bar type picks the entries, "right" for rows and
 * "bottom" for columns, and a chosen entry runs its table action before the menu hides.
 */
import { element } from '../../inline/renderer/element'
import type { Kivo } from '../../kivo'
import { BaseFloat, type FloatToolOptions } from '../base/baseFloat'
import { control, menu } from '../base/controls'
import { runTableAction, type TableAction } from './tableActions'
import type { BarType } from './tableDrag'

const ENTRIES: Readonly<Record<BarType, readonly TableAction[]>> = {
  right: ['Insert Row Above', 'Insert Row Below', 'Remove Row'],
  bottom: ['Insert Column Left', 'Insert Column Right', 'Remove Column'],
}

/** The menu of the handle beside a row or below a column. */
export class TableRowColumMenu extends BaseFloat {
  static readonly pluginName = 'tableBarTools'

  protected override readonly closesAtKeys = true

  constructor(kivo: Kivo, options: FloatToolOptions = {}) {
    super(kivo, 'pk-table-bar-tools', { placement: 'bottom', offsetOptions: { mainAxis: 0 }, ...options })
    this.floatBox.classList.add(this.name)
    kivo.on('kivo-table-bar', ({ reference, tableInfo, block }) => {
      // Built anew at every event, because the handlers hold on to the cell of their event and
      // would otherwise change an earlier one.
      const entries = ENTRIES[tableInfo.barType].map((action) => {
        const label = this.t(action)
        const entry = element('li', 'item', [label])
        entry.dataset.label = action.startsWith('Insert') ? 'insert' : 'remove'
        return control(entry, 'menuitem', label, () => {
          runTableAction(block, action)
          this.hide()
        })
      })
      this.container.replaceChildren(menu(this.t('Table Block'), entries))
      this.show(reference, block)
    })
  }
}
