/** The feedback dialog. */
export const feedback = {
  report_a_bug_or_suggest_a_feature: "Report a bug or suggest a feature",
  feedback_channels: "Feedback channels",
  feedback_channel_hint: "Found a bug or have an idea? Get in touch below.",
  feedback_github: "Report issues and suggest features",
  feedback_email: "Email us",
  feedback_qq: "QQ group",
  feedback_qq_copied: "Group number copied",
  feedback_voice: "We’d love to hear from you",
  feedback_together: "Help us make Folivant better",
  feedback_intro:
    "Every piece of feedback helps us improve. Share bugs and ideas to make Folivant more reliable and easier to use.",
  feedback_response:
    "We read every report and aim to resolve it or share a progress update within a week. Thank you for your trust and support.",
  feedback_bug_hint:
    "For bug reports, please include screenshots, steps to reproduce, and your app version so we can investigate faster.",
  feedback_done: "Got it",
}
