/** The account, usage statistics and release notes. */
export const online = {
  account: {
    title: "My account",
    nameless: "Folivant user",
    other_login: "WeChat account",
    id: "User ID",
    points: "Available points",
    reserved: "Reserved points",
    no_balance: "Balance unavailable. Please refresh.",
    unavailable: "Account unavailable. Please refresh.",
    refresh: "Refresh",
    sign_out: "Sign out",
    sign_out_failed: "Could not sign out. Please retry.",
  },
  statistics: {
    join: "Help improve Folivant",
    privacy: "Privacy and data",
    description:
      "Off by default. When enabled, a locally hashed device identifier plus version, OS, resolution, locale, operation counts, active minutes, theme and redacted diagnostics are summarized about once per hour. Raw hardware information is not uploaded and source IPs are not stored. Server summaries are retained by default; failed local reports remain queued for up to 30 days.",
    recipient: "Recipient address: ",
    nobody: "Reporting service is not configured.",
    clear: "Disable usage statistics and clear pending data",
    cleared:
      "Reporting disabled and pending local reports cleared. Server-side summaries are retained by default for trend analysis.",
    not_cleared: "Reporting disabled. Deletion failed; retry when the service is available: ",
  },
  companion: {
    conversation: "Folivant AI",
    quick_note: "Quick note",
    agenda: "Today’s agenda",
    close: "Close companion panel",
  },
  shipped: {
    assistant: "AI Assistant",
    assistant_description: "Talks with the model of your choice about your notes, and proposes edits",
    board: "Control board",
    board_description: "A quick note and today's tasks, with reminders and a pet on the desktop",
  },
  release: {
    notes: "Release notes (read only)",
    no_notes: "No release notes available.",
    address: "Latest version download",
  },
}
