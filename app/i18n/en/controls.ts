/** What controls say by themselves. */
export const controls = {
  number_field: "Number field",
  increase: "Increase",
  decrease: "Decrease",
  notification: "Notification",
  notifications: "Notifications",
}
