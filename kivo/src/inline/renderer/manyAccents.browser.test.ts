/*
 * Checks that drawing one letter with ever more accents does not grow out of proportion, wherever
 * in a document it stands.
 */
import '../../assets/style.css'
import { expect, test } from 'vitest'
import { openEditor } from '../../testing/editor'
import { findGrowth } from '../../testing/growth'

test.each(['¦', '# ¦', '- ¦', '`¦`', '| a |\n| - |\n| ¦ |', '```\n¦\n```'])(
  'thousands of accents on one letter in %j cost as much as they are many',
  async (place) => {
    const show = (accents: string): void => {
      const kivo = openEditor(place.replace('¦', `e${accents}`))
      // Asking for the box forces the layout, which belongs to the measured cost.
      kivo.domNode.getBoundingClientRect()
      kivo.destroy()
    }
    expect(await findGrowth(show, ['\u0301'])).toEqual([])
  },
)
