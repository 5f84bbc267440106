/*
 * Shows two notifications in each of two successive pages and checks that their clicks arrive
 * under numbers that keep counting.
 */
import {expect, it} from "vitest"
import {Emitter} from "../events"
import {pageNotifications} from "./notifications"

it("are shown by whichever browser runs, and hear of clicks there", async () => {
  const newPage = () => ({messages: new Emitter<[string]>(), evaluate: async () => undefined as never})
  let page = newPage()
  const place = pageNotifications(() => page)
  const clicked: number[] = []
  place.clicked.event(id => clicked.push(id))
  for (const _ of ["first browser", "browser after a crash"]) {
    const ids = [await place.show({title: "a", body: ""}), await place.show({title: "b", body: ""})]
    for (const id of ids) page.messages.emit(`notification-clicked ${id}`)
    // Stands for a browser that started again; the place has to listen to the new page and go on
    // with number 3.
    page = newPage()
  }
  expect(clicked).toEqual([1, 2, 3, 4])
})
