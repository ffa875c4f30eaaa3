import type { CommandId } from '#common/commands'

type Command = (...values: never[]) => unknown

/** The main process's commands by their ids. Filled once, while the services are built. */
export class CommandManager {
  readonly #commands = new Map<CommandId, (...values: unknown[]) => unknown>()

  add(id: CommandId, command: Command): void {
    if (this.#commands.has(id)) throw new Error(`Command with id="${id}" already exists.`)
    // A command's id determines its arguments; callers pass a window first.
    this.#commands.set(id, command as (...values: unknown[]) => unknown)
  }

  has(id: CommandId): boolean {
    return this.#commands.has(id)
  }

  execute(id: CommandId, ...values: unknown[]): unknown {
    const command = this.#commands.get(id)
    if (!command) throw new Error(`No command found with id="${id}".`)
    return command(...values)
  }
}
