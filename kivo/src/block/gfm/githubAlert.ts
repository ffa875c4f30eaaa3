/*
 * Draws an alert as a blockquote whose kind comes from its meta, under a title that exists in the
 * DOM alone. The state is read back from the meta and the child blocks, so the title never gets
 * into it.
 */
import type { Engine } from '../../engine'
import type { GithubAlertState } from '../../state/blockState'
import { githubAlertIcon, githubAlertTitle } from '../../utils/githubAlert'
import { Block } from '../base/block'

/** A quote that stands out, such as a warning, under a title of its kind. */
export class GithubAlert extends Block<Block> {
  static readonly blockName = 'github-alert'

  static create(kivo: Engine, state: GithubAlertState): GithubAlert {
    const alert = new GithubAlert(kivo, state.meta)
    alert.loadChildren(state.children)
    return alert
  }

  constructor(
    kivo: Engine,
    readonly meta: GithubAlertState['meta'],
  ) {
    super(kivo, 'blockquote', 'pk-block-quote pk-github-alert')
    this.domNode.dataset.alertType = meta.type.toLowerCase()
    const title = document.createElement('div')
    title.className = 'pk-alert-title'
    title.contentEditable = 'false'
    // Assigning innerHTML replaces whatever the title holds, so its text has to be appended
    // afterwards.
    title.innerHTML = githubAlertIcon(meta.type)
    title.append(githubAlertTitle(meta.type))
    this.domNode.append(title)
  }

  override getState(): GithubAlertState {
    return { name: 'github-alert', meta: this.meta, children: this.map((child) => child.getState()) }
  }
}
