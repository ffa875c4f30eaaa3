// What the example's page may do with the main side.
shell.expose('example', {
  send: shell.send,
  request: shell.request,
  requestBlocking: shell.requestBlocking,
  on: shell.on,
  pathOf: shell.pathOf,
  suspendShortcuts: shell.suspendShortcuts,
})

// An application may ask before its page begins.
if (location.hash === '#asks') {
  try {
    shell.requestBlocking('answer')
  } catch {}
}
