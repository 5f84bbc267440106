/*
 * Chinese texts for reporting problems and sending suggestions. The index spreads them into "ui"
 * beside many other tables, where the feedback_ prefix helps to keep their keys apart.
 */
import type {feedback as en} from "../en/feedback"
import type {Texts} from "../texts"

export const feedback: Texts<typeof en> = {
  report_a_bug_or_suggest_a_feature: "报告问题或提出建议",
  feedback_channels: "反馈渠道",
  feedback_channel_hint: "发现问题或有好想法？通过以下方式联系我们。",
  feedback_github: "报告问题和提出建议",
  feedback_email: "发送邮件",
  feedback_qq: "QQ 群",
  feedback_qq_copied: "群号已复制",
  feedback_voice: "期待听到你的声音",
  feedback_together: "一起让 Folivant 变得更好",
  feedback_intro: "每一条反馈都能帮助我们改进。分享问题和想法，让 Folivant 更可靠、更好用。",
  feedback_response: "我们会阅读每一条反馈，并尽量在一周内解决或告知进展。感谢你的信任与支持。",
  feedback_bug_hint: "报告问题时，请附上截图、重现步骤和应用版本，以便我们更快排查。",
  feedback_done: "知道了",
}
