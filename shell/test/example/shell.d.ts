/**
 * Types the two globals that bridge.js reads: the shell connection and `location`.
 */
declare const shell: import('../../src/page/connection').ShellConnection
declare const location: { readonly hash: string }
