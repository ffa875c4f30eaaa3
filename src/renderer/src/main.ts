import './assets/styles/index.css'
import 'kivo/style.css'
import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { insertSymbols } from './assets/symbolIcon'
import { bootstrapRenderer } from './bootstrap'
import { listenForLanguage } from './i18n'
import App from './pages/app.vue'

bootstrapRenderer()
listenForLanguage()
insertSymbols()
createApp(App).use(createPinia()).mount('#app')
