import { spawnSync } from 'node:child_process'

/** Only the administrator may, and not in every container. */
export const canMount =
  process.getuid?.() === 0 &&
  spawnSync('unshare', ['--mount', 'mount', '-t', 'tmpfs', 'none', '/tmp']).status === 0
