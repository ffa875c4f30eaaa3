import { createRouter, createWebHashHistory, type RouteRecordRaw, type Router } from 'vue-router'

/** The pages of the preferences window, in the order of its side bar. */
export const CATEGORY_IDS = [
  'general',
  'appearance',
  'editor',
  'files',
  'markdown',
  'images',
  'keybindings',
] as const

export type CategoryId = (typeof CATEGORY_IDS)[number]

export function isCategoryId(value: unknown): value is CategoryId {
  return CATEGORY_IDS.some((id) => id === value)
}

export function categoryPath(id: CategoryId): string {
  return `/preference/${id}`
}

/** The page on which a window of the type "settings" or "settings/category" opens. */
export function parseSettingsPage(windowType: string | null): string {
  const category = windowType?.split('/')[1]
  return categoryPath(isCategoryId(category) ? category : 'general')
}

/** Each kind of window loads only its own page. */
export function createPageRouter(windowType: string | null): Router {
  return createRouter({
    history: createWebHashHistory(),
    routes: [
      { path: '/', redirect: windowType === 'editor' ? '/editor' : parseSettingsPage(windowType) },
      { path: '/editor', component: () => import('./pages/app.vue') },
      {
        path: '/preference',
        component: () => import('./pages/preference.vue'),
        children: [{ path: '', redirect: categoryPath('general') }, ...CATEGORY_IDS.map(categoryRoute)],
      },
    ],
  })
}

function categoryRoute(category: CategoryId): RouteRecordRaw {
  const place = { path: category, name: category }
  if (category === 'markdown')
    return { ...place, component: () => import('./prefComponents/markdown/index.vue') }
  if (category === 'keybindings')
    return { ...place, component: () => import('./prefComponents/keybindings/index.vue') }
  return { ...place, component: () => import('./prefComponents/categoryPage.vue'), props: { category } }
}
