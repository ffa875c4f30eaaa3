import 'element-plus/theme-chalk/base.css'
import 'element-plus/theme-chalk/el-notification.css'
import './notification.css'

export { ElNotification } from 'element-plus/es/components/notification/index'
