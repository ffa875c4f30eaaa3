import '../assets/styles/kit.css'
import './notification.css'

export { ElNotification } from 'element-plus/es/components/notification/index'
