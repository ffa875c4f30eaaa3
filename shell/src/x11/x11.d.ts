/** The part of the package that the shell uses. */
declare module 'x11' {
  // The library takes a returned `true` to mean that the error has been dealt with. Otherwise it
  // passes the error on to the client's 'error' listeners, which is why the keyboard grab in
  // window.ts answers `() => true`.
  export type Reply<Value> = (error: Error | null, value: Value) => boolean | undefined

  // One shape stands for every kind of event, so a field is there only if the kind named by `name`
  // carries it. Listeners check the name first, or give defaults as `SelectedText` does.
  export interface XEvent {
    readonly name: string
    /** The window that the event is about. */
    readonly wid: number
    readonly parent?: number
    /**
     * The property that changed. `X11Window` takes a missing atom as the sign that the event is
     * about the window itself.
     */
    readonly atom?: number
    /** Which button. */
    readonly detail?: number
    /** What a client message is, and what it carries. */
    readonly message_type?: number
    readonly data?: readonly number[]
    readonly overrideRedirect?: boolean | number
    /** What has become of a property. */
    readonly state?: number
    // A selection changes hands, or is asked for. These events have an owner in place of `wid`.
    readonly owner?: number
    /**
     * The window of the program that wants the text: the answer is written into a property of it,
     * and it is then sent `SelectionNotify`.
     */
    readonly requestor?: number
    readonly selection?: number
    readonly target?: number
    readonly property?: number
    readonly time?: number
  }

  export interface XAttributes {
    readonly eventMask?: number
    readonly overrideRedirect?: 0 | 1
    /**
     * Alpha is in the highest byte: opaque 16, 32, 48 becomes 0xff102030. Bit shifts would make
     * such a number negative in JavaScript, so window.ts multiplies.
     */
    readonly backgroundPixel?: number
  }

  export interface XInput {
    /** Null on a server without the second version. */
    readonly xi2: object | null
    readonly AllMasterDevices: number
    XISelectEvents(window: number, events: { deviceId: number; mask: readonly string[] }): void
  }

  export interface XClient {
    require(extension: 'xinput', ready: (error: Error | null, input: XInput) => void): void
    on(event: 'event', listener: (event: XEvent) => void): void
    on(event: 'error' | 'end', listener: (error?: Error) => void): void
    AllocID(): number
    CreateWindow(
      window: number,
      parent: number,
      x: number,
      y: number,
      width: number,
      height: number,
      borderWidth: number,
      depth: number,
      windowClass: number,
      visual: number,
      attributes: XAttributes,
    ): void
    ChangeWindowAttributes(window: number, attributes: XAttributes): void
    /**
     * The position counts from the new parent's corner, so `X11Window` asks where the window is
     * before it hands it back to the root.
     */
    ReparentWindow(window: number, parent: number, x: number, y: number): void
    MapWindow(window: number): void
    GrabKeyboard(
      window: number,
      ownerEvents: 0,
      time: 0,
      pointerMode: 1,
      keyboardMode: 1,
      reply: Reply<number>,
    ): void
    UngrabKeyboard(time: 0): void
    UnmapWindow(window: number): void
    /**
     * Changes only what is given. The server refuses a width or height of 0, hence the lower limit
     * of 1 in `X11Window`.
     */
    ConfigureWindow(
      window: number,
      changes: { x?: number; y?: number; width?: number; height?: number; stackMode?: 0 },
    ): void
    GetWindowAttributes(window: number, reply: Reply<{ mapState: number }>): void
    GetGeometry(
      window: number,
      reply: Reply<{ xPos: number; yPos: number; width: number; height: number }>,
    ): void
    /**
     * Needed for a place on the screen, as `GetGeometry` counts from the parent, which may be a
     * window manager's frame.
     */
    TranslateCoordinates(
      from: number,
      to: number,
      x: number,
      y: number,
      reply: Reply<{ destX: number; destY: number }>,
    ): void
    QueryPointer(window: number, reply: Reply<{ rootX: number; rootY: number; keyMask: number }>): void
    InternAtom(onlyExisting: boolean, name: string, reply: Reply<number>): void
    /**
     * Mode 0 replaces the whole former value. `bits` is the size of one item: 8 for text, 32 for
     * atoms and other numbers.
     */
    ChangeProperty(
      mode: 0,
      window: number,
      name: number,
      type: number,
      bits: 8 | 32,
      data: string | readonly number[] | Buffer,
    ): void
    /**
     * `offset` and `length` count units of four bytes, not bytes.
     */
    GetProperty(
      remove: 0,
      window: number,
      name: number,
      type: number,
      offset: number,
      length: number,
      reply: Reply<{ data: Buffer }>,
    ): void
    SendClientMessage(
      destination: number,
      window: number,
      type: number,
      bits: 32,
      data: readonly number[],
    ): void
    /**
     * The former owner is told by `SelectionClear`, upon which `SelectedText` forgets its text.
     */
    SetSelectionOwner(window: number, selection: number, time: 0): void
    ConvertSelection(window: number, selection: number, target: number, property: number, time: 0): void
    DestroyWindow(window: number): void
    SendEvent(destination: number, propagate: 0, mask: number, event: object): void
    terminate(): void
  }

  export interface XDisplay {
    readonly screen: readonly { readonly root: number }[]
    readonly client: XClient
  }

  const x11: {
    createClient(options: { display: string }, ready: Reply<XDisplay>): XClient
    readonly eventMask: Readonly<
      Record<'StructureNotify' | 'SubstructureNotify' | 'SubstructureRedirect' | 'PropertyChange', number>
    >
  }
  export default x11
}
