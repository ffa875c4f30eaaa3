// What the example's page may do with the main side.
shell.expose('example', {
  send: shell.send,
  request: shell.request,
  requestBlocking: shell.requestBlocking,
  on: shell.on,
  pathOf: shell.pathOf,
  suspendShortcuts: shell.suspendShortcuts,
})
