/*
 * On the event `start-tools`, registers the tools first and then starts them on the open editor.
 */
import { Kivo } from '../../../../kivo/src/kivo'
import * as tools from '../../../../kivo/src/ui/tools'
import { kivo } from './kivo'

addEventListener('start-tools', () => {
  for (const Tool of Object.values(tools)) Kivo.use(Tool)
  kivo.startTools()
})
