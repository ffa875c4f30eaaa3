import '../assets/styles/kit.css'
import './notification.css'

export { ElNotification } from 'element-plus/es/components/notification/index'

// Who clicks a notice away goes on typing where they were.
document.addEventListener('mousedown', (event) => {
  if (event.target instanceof Element && event.target.closest('.lv-notification')) event.preventDefault()
})
