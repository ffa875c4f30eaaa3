/*
 * Describes the categories of the preferences: their icons, their names and the groups of settings
 * that each shows. The router's list of ids sets the order of the side bar, and the tables here
 * are keyed by the same ids.
 */
import { Brush, FileText, FolderOpen, Image, Pencil, Settings, SlidersHorizontal } from 'lucide-vue-next'
import type { Component } from 'vue'
import { t } from '../i18n'
import { CATEGORY_IDS, type CategoryId, categoryPath } from '../router'

export type GeneralGroup =
  | 'language'
  | 'opening'
  | 'save'
  | 'windowAppearance'
  | 'windowOpening'
  | 'navigation'
  | 'recovery'
  | 'pandoc'

export type EditorGroup = 'typography' | 'code' | 'writing' | 'files'

/**
 * The full record makes the compiler ask for an icon as soon as an id is added.
 */
const ICONS: Readonly<Record<CategoryId, Component>> = {
  general: Settings,
  appearance: Brush,
  editor: Pencil,
  files: FolderOpen,
  markdown: FileText,
  images: Image,
  keybindings: SlidersHorizontal,
}

const preferenceCategories = CATEGORY_IDS.map((id) => ({ id, icon: ICONS[id] }))

/** Which groups of the general settings, and which of the editor's, each category shows. */
export const generalGroups: Readonly<Partial<Record<CategoryId, readonly GeneralGroup[]>>> = {
  general: ['language', 'opening', 'windowOpening', 'navigation'],
  appearance: ['windowAppearance'],
  files: ['save', 'recovery'],
  images: ['pandoc'],
}

/**
 * A category can have groups in both tables, as appearance does, or in neither, as markdown; a
 * lookup may therefore give undefined.
 */
export const editorGroups: Readonly<Partial<Record<CategoryId, readonly EditorGroup[]>>> = {
  appearance: ['typography'],
  editor: ['writing', 'code'],
  files: ['files'],
}

export function categoryName(id: CategoryId): string {
  return t(`preferences.categories.${id}`)
}

/** The items of the side bar, in the current language. */
export function getCategory() {
  // Names are translated on each call, since a stored list would keep the old language.
  return preferenceCategories.map(({ id, icon }) => ({
    name: categoryName(id),
    label: id,
    icon,
    path: categoryPath(id),
  }))
}
