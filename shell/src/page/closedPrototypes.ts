/**
 * What every value inherits takes nothing new. Libraries look up names from a document in plain objects, and where one
 * finds `__proto__` or `toString` there and writes to it, all objects of the page would have what it writes.
 *
 * They are not frozen: an object could then have no `toString` of its own by assignment. And the browser is slow with
 * regular expressions once their prototype is no longer as it was.
 */
for (const type of [Object, Function, Array, String, Number, Boolean]) {
  for (const owner of [type, type.prototype]) {
    Object.preventExtensions(owner)
    for (const { value } of Object.values(Object.getOwnPropertyDescriptors(owner)))
      if (typeof value === 'function') Object.preventExtensions(value)
  }
}
