/** The user's settings that are not preferences. */
export type UserData = {
  /** Where inserted images are copied. */
  readonly imageFolderPath: string
  readonly screenshotFolderPath: string
  readonly webImages: readonly unknown[]
  readonly cloudImages: readonly unknown[]
  /** The program that uploads images: "picgo" or "cliScript". */
  readonly currentUploader: string
  /** The user's upload script. */
  readonly cliScript?: string
}
