document.querySelector("#app")!.textContent = "Folivant"
