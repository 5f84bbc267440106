console.log("Folivant starts here")
